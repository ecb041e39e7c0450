// The one way to fail: an error whose fields tell routes, agents and the command line what happened.

type Details = { code?: string; status?: number; cause?: unknown; [detail: string]: unknown }

/** Every detail becomes a field of the error; `cause` is the error's own. */
export function failure<Given extends Details>(message: string, details: Given): Error & Given {
  const { cause, ...fields } = details
  return Object.assign(new Error(message, "cause" in details ? { cause } : undefined), fields as Given)
}

/** The code of one of our failures or of the system's; anything at all may have been thrown. */
export function codeOf(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code
  return typeof code === "string" ? code : undefined
}
