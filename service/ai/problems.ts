import { noAnswer } from './servers.ts';

export const tooLong = 'This is too long for the model. Its server can be given a larger context.';
export const unusable = "The model's answer could not be used. Try again, or take a larger model.";
export const noSight = 'This model cannot see pictures.';
const onlyDraws = 'The model for pictures only draws new ones. It cannot change one.';
const refused = 'The server of the AI model refuses this request. Are its model and its key right?';

/** Whether it comes from asking the server; any other is a fault of ours. */
export const isOfServer = (error: unknown): boolean => /^AI_|^TimeoutError$/.test(Object(error).name);

/** What a user reads when a model server fails. Its own words go to nobody: they may hold what was asked. */
export function sentenceFor(error: unknown, hasPictures: boolean): string {
  const { status, said } = answerOf(error);
  if (!status) return noAnswer;
  if (hasPictures && /image|vision|multi-?modal|mmproj/i.test(said)) return noSight;
  if (isTooLong(said)) return tooLong;
  return status === 429 || status >= 500 ? noAnswer : refused;
}

/** What a user reads when a server that draws fails. It may have no way to change a picture. */
export function sentenceForPictures(error: unknown, isChange: boolean): string {
  return isChange && [404, 405, 501].includes(answerOf(error).status) ? onlyDraws : sentenceFor(error, false);
}

/** Whether the server may take the same words with a plainer request. */
export function isRefusedRequest(error: unknown): boolean {
  const { status, said } = answerOf(error);
  return (status === 400 || status === 422) && !isTooLong(said);
}

const isTooLong = (said: string) => /context|too (long|large|many tokens)|exceed/i.test(said);

/** The status and the words with which the server has answered, also when it was asked more than once. */
function answerOf(error: unknown): { status: number; said: string } {
  const { statusCode = 0, responseBody = '', message = '', lastError } = Object(error);
  return lastError ? answerOf(lastError) : { status: Number(statusCode), said: `${message} ${responseBody}` };
}

/** What only the service can do, an agent cannot do for a file of this machine. */
export const needsProject = 'This needs a cloud project.';
