/**
 * Turns an error from generating a prototype into one whose message the user can read, by looking
 * up its code.
 */
const sentences: Readonly<Record<string, string>> = {
  'missing-ids': "Couldn't resolve this project. Try reloading.",
  'generation-failed': "The prototype couldn't be generated. Try again.",
  'storage-failed': "Couldn't save the prototype. Try again.",
  busy: 'Someone else is modifying this prototype right now. Try again in a moment.',
};

/** The service answers with a code, or with a sentence that says more. */
export function errorText(error: Error): Error {
  const { message, name } = error;
  // Whitespace marks a message that is a sentence already, so it passes unchanged, as
  // cancellations do.
  if (name === 'AbortError' || message === 'cancelled' || /\s/.test(message)) return error;
  return new Error(Object.hasOwn(sentences, message) ? sentences[message] : 'Something went wrong generating the prototype.');
}
