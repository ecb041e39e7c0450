// The voice environment is Python: a module that it loads at its start keeps it on this machine and out of its own files.
import { mkdirSync, realpathSync, writeFileSync } from "node:fs"
import { dirname, join, resolve } from "node:path"
import { dataDir } from "../../service/base/disk/paths.ts"
import { attemptsFile } from "./offline-attempts.ts"

/**
 * Puts a start-up module in a folder of its own and sets the environment so that each Python
 * started afterwards loads it. The module adds an audit hook, which Python calls before it
 * connects, looks up a host, or opens, renames or removes a file; an exception raised there stops
 * the operation. Refused hosts go into the same log as Node's, in the same form.
 */
const START_UP = `import json, os, sys

LOOPBACK = ("localhost", "127.0.0.1", "::1")
LOG = os.environ["PXN_OFFLINE_LOG"]
READ_ONLY = os.path.realpath(os.environ["PXN_OFFLINE_READONLY"])
WRITING = os.O_WRONLY | os.O_RDWR | os.O_CREAT | os.O_TRUNC


def check_host(host):
    if isinstance(host, bytes):
        host = host.decode()
    if host is None or host in LOOPBACK:
        return
    with open(LOG, "a") as log:
        log.write(json.dumps({"layer": "python", "host": str(host), "blocked": True}) + "\\n")
    raise PermissionError("PXN_OFFLINE")


def check_write(path):
    if not isinstance(path, (str, bytes, os.PathLike)):
        return
    real = os.path.realpath(os.fsdecode(path))
    if real == READ_ONLY or real.startswith(READ_ONLY + os.sep):
        raise PermissionError("Read-only voice environment")


def audit(event, args):
    if event in ("socket.connect", "socket.sendto", "socket.sendmsg"):
        if isinstance(args[1], tuple):
            check_host(args[1][0])
    elif event in ("socket.getaddrinfo", "socket.gethostbyname", "socket.gethostbyaddr"):
        check_host(args[0])
    elif event == "open":
        if any(letter in (args[1] or "") for letter in "wax+") or (args[2] or 0) & WRITING:
            check_write(args[0])
    elif event == "os.rename":
        check_write(args[0])
        check_write(args[1])
    elif event == "os.mkdir":
        if not os.path.isdir(args[0]):
            check_write(args[0])
    elif event in ("os.remove", "os.rmdir", "os.chmod", "os.truncate"):
        check_write(args[0])


sys.addaudithook(audit)
`

export function guardPython(interpreter: string): void {
  const folder = join(dataDir(), "offline-python")
  mkdirSync(folder, { recursive: true })
  // The name is fixed by Python, which imports sitecustomize by itself at start; PYTHONPATH lets
  // it be found.
  writeFileSync(join(folder, "sitecustomize.py"), START_UP)
  // For "/data/voice/venv/bin/python" the read-only folder is "/data/voice". The two steps up are
  // taken on the text of the path, so an interpreter that is a link does not lead to the system's
  // folders. Without bytecode, Python has no caches to write there.
  Object.assign(process.env, {
    PXN_OFFLINE_LOG: attemptsFile(),
    PXN_OFFLINE_READONLY: dirname(realpathSync(resolve(interpreter, "..", ".."))),
    PYTHONPATH: folder,
    HF_HUB_OFFLINE: "1",
    TRANSFORMERS_OFFLINE: "1",
    PYTHONDONTWRITEBYTECODE: "1",
  })
}
