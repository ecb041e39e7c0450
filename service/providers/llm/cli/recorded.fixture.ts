// For tests: what the real tools have printed, cut to what matters. Codex 0.177.3, Claude Code 2.1.358, Gemini CLI 0.72.0.

/** Of `codex login status` and `claude auth status --json`: the text, the exit code, and whether a run would work. */
export const STATUSES: [tool: "codex" | "claude", printed: string, exit: number, signedIn: boolean][] = [
  ["codex", "Logged in using ChatGPT", 0, true],
  ["codex", "API key configured - sk-made-***23456\nAuthentication is checked when you send a request.", 0, true],
  ["codex", "Not logged in", 1, false],
  ["claude", '{\n  "loggedIn": true,\n  "authMethod": "api_key",\n  "apiKeySource": "ANTHROPIC_API_KEY"\n}', 0, true],
  ["claude", '{\n  "loggedIn": false,\n  "authMethod": "none"\n}', 1, false],
]

/**
 * Stands before the error line in two of the Codex failures and is full of false hints:
 * "credentials", "author", "sign in" and 401 occur in the user's own text, and 401 also inside the
 * session id. One of the two cases is signed out and the other has a schema error, so a search
 * through the whole output would judge both alike; only the line that starts with ERROR tells them
 * apart. The final line break matters, since it puts ERROR at the start of its own line. The
 * warning about a missing program is not the reason either.
 */
const TRANSCRIPT = `OpenAI Codex v0.177.3
--------
session id: 01a2b610-5360-78e0-401e-08eddcab11c1
--------
user
no rule asks for credentials; select the author, and please sign in: 401
warning: Codex could not find bubblewrap on PATH.
`
/**
 * Ends the message of the first failure. Its port contains the digits 401 without being a status,
 * while the real status stands earlier in the same line, so the case is rightly one of a tool that
 * is signed out and its `reason` is null. Within this module the name hides the global `URL`
 * class, so code added here cannot parse addresses with `new URL`.
 */
const URL = "url: http://127.0.0.1:5401/v1/responses"

/** Of runs that ended with an exit code; `reason` is null for a tool that is signed out. */
export const FAILURES: { printed: { stdout?: string; stderr?: string }; reason: string | null }[] = [
  {
    printed: { stderr: `${TRANSCRIPT}ERROR: unexpected status 401 Unauthorized: Incorrect API key provided, ${URL}\n` },
    reason: null,
  },
  {
    printed: {
      stderr: `${TRANSCRIPT}ERROR: {"error":{"code":"invalid_json_schema","message":"Invalid schema for response_format 'codex_output_schema': 'minLength' is not permitted."}}\n`,
    },
    reason: "Invalid schema for response_format 'codex_output_schema': 'minLength' is not permitted.",
  },
  {
    printed: {
      stdout: `{"type":"thread.started","thread_id":"01a2b610-5d48-401e-b1fa-c4ad9eaab97c"}
{"type":"error","message":"You’ve hit your usage limit. Try again later."}
{"type":"turn.failed","error":{"message":"You’ve hit your usage limit. Try again later."}}\n`,
      stderr: "WARNING: This thread is configured to ask a human for approval.\n",
    },
    reason: "You’ve hit your usage limit. Try again later.",
  },
  {
    printed: {
      stdout: `{"type":"assistant","message":{"content":[{"type":"text","text":"no credentials, 401"}]},"uuid":"25a4a9a1-5cee-401e-962a-d4d9cb48ad72"}
{"session_id":"ded8248d-401e-4958-905f-abd084b119bb","terminal_reason":"max_turns","is_error":true,"num_turns":3,"subtype":"error_max_turns","errors":["Reached maximum number of turns (2)"],"type":"result","duration_ms":401}\n`,
    },
    reason: "Reached maximum number of turns (2)",
  },
  {
    printed: {
      stdout: `{"is_error":true,"subtype":"success","api_error":"no_credential","result":"Not logged in · Please run /login","type":"result"}\n`,
    },
    reason: null,
  },
  {
    printed: {
      stdout: `{"is_error":true,"subtype":"success","api_error_status":400,"result":"Credit balance is too low","type":"result"}\n`,
    },
    reason: "Credit balance is too low",
  },
  {
    printed: {
      stderr: `Ripgrep is not available. Falling back to GrepTool.
    at async main (file:///gemini-cli/bundle/gemini-WZWZZYPL.js:19884:401) {
  status: 400
}
{
  "session_id": "727fb16c-401e-4007-b080-a75fc9f6aec5",
  "error": {
    "type": "Error",
    "message": "exception TypeError: fetch failed sending request",
    "code": 1
  }
}\n`,
    },
    reason: "exception TypeError: fetch failed sending request",
  },
  {
    printed: {
      stderr: `{
  "error": {
    "type": "Error",
    "message": "Please set an Auth method in your /home/me/.gemini/settings.json or specify one of the following environment variables before running: GEMINI_API_KEY, GOOGLE_GENAI_USE_VERTEXAI, GOOGLE_GENAI_USE_GCA",
    "code": 41
  }
}\n`,
    },
    reason: null,
  },
  {
    printed: {
      stderr:
        "\x1b[31mGemini CLI is not running in a trusted directory. To proceed, either use `--skip-trust`, or trust it.\x1b[0m\n",
    },
    reason: "Gemini CLI is not running in a trusted directory. To proceed, either use `--skip-trust`, or trust it.",
  },
]
