/** The object that a JSON text holds; an empty or broken text, or one of something else, gives an empty object. */
export function jsonObject(text: string | null): { [name: string]: unknown } {
  if (!text) return {};
  try {
    return Object(JSON.parse(text));
  } catch {
    return {};
  }
}
