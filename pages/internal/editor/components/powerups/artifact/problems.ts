/**
 * Turns the code in an error's message into a sentence for the user; cancellations and ready
 * sentences pass through as the same error.
 */
const sentences: Readonly<Record<string, string>> = {
  'no-credits': 'You are out of AI credits.',
  'storage-failed': 'The artifact could not be stored. Try again.',
  'missing-ids': 'The artifact could not be generated. Reload and try again.',
  busy: 'Someone else is modifying this artifact right now. Try again in a moment.',
  'no-prev': 'There is no previous AI version to revert to yet.',
};

/** The service answers with a code, or with a sentence that says more. */
export function friendlyError(error: Error): Error {
  const { message, name } = error;
  // Whitespace tells a sentence from a code: `busy` goes on to the table, `Too many requests` is
  // returned unchanged.
  if (name === 'AbortError' || message === 'cancelled' || /\s/.test(message)) return error;
  // A plain lookup of `constructor` would find an inherited member.
  const sentence = Object.hasOwn(sentences, message) ? sentences[message] : undefined;
  return new Error(sentence ?? 'Something went wrong generating the artifact. Try again.');
}
