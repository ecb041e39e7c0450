"""What the voice scripts share. They use the models that lie on this machine and never download one."""

import argparse
import json
import os
import sys
from pathlib import Path

# Before any library is loaded: they read these once.
os.environ["HF_HUB_OFFLINE"] = "1"
os.environ["TRANSFORMERS_OFFLINE"] = "1"

LANGUAGES = {"zh": "Chinese", "en": "English"}


def read_manifest(description):
    parser = argparse.ArgumentParser(description=description)
    parser.add_argument("--manifest", required=True, type=Path)
    return json.loads(parser.parse_args().manifest.read_text(encoding="utf-8"))


def snapshot_of(repo, missing_code):
    """The folder of a model, or the end of the program. Older versions kept models inside the environment."""
    caches = [os.environ.get("PXN_TTS_CACHE"), Path(sys.prefix, "cache")]
    for cache in filter(None, caches):
        snapshots = Path(cache, "huggingface", "hub", "models--" + repo.replace("/", "--"), "snapshots")
        weights = list(snapshots.glob("*/*.safetensors"))
        if weights:
            return max(weights, key=os.path.getmtime).parent
    sys.exit(f"{missing_code}: {repo}")


def for_each(items, make):
    """`make` writes an item to the path it is given. An output appears whole or not at all, and one failure does not
    cost the others."""
    failures = []
    for number, item in enumerate(items, 1):
        output = Path(item["output"])
        pending = output.with_name(f"{output.name}.{os.getpid()}.tmp")
        try:
            make(item, pending)
            pending.replace(output)
        except Exception as error:
            failures.append(f"{item['text']}: {error}")
        finally:
            pending.unlink(missing_ok=True)
        print(f"{number}/{len(items)}", flush=True)
    if failures:
        sys.exit("\n".join(failures))
