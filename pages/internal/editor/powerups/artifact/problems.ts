/**
 * Turns the code in an error's message into a sentence for the user, from a table that the caller
 * passes along with a fallback.
 */
type Sentences = Readonly<Record<string, string>>;

const sentences: Sentences = {
  'no-credits': 'You are out of AI credits.',
  'storage-failed': 'The artifact could not be stored. Try again.',
  'missing-ids': 'The artifact could not be generated. Reload and try again.',
  busy: 'Someone else is modifying this artifact right now. Try again in a moment.',
  'no-prev': 'There is no previous AI version to revert to yet.',
};

export const friendlyError = (error: Error): Error =>
  withSentence(error, sentences, 'Something went wrong generating the artifact. Try again.');

/** The service answers with a code, or with a sentence that says more. */
export function withSentence(error: Error, sentences: Sentences, otherwise: string): Error {
  const { message, name } = error;
  // Cancellations keep their identity for callers. Whitespace marks a sentence: `busy` is looked
  // up, `Model timed out` passes unchanged.
  if (name === 'AbortError' || message === 'cancelled' || /\s/.test(message)) return error;
  // `hasOwn` keeps a message such as `constructor` from finding an inherited member.
  return new Error(Object.hasOwn(sentences, message) ? sentences[message] : otherwise);
}
