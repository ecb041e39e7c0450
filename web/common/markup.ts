const ENTITIES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&#39;" }

/** Safe between tags and inside a quoted attribute. */
export const escapeHtml = (text: unknown): string => String(text ?? "").replace(/[&<>"']/g, sign => ENTITIES[sign])
