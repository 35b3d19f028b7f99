/*
 * Turns the error codes of prototype generation into sentences for the user, with a general
 * sentence to fall back on, by way of the artifact's helper.
 */
import { withSentence } from '../artifact/problems.ts';

const sentences = {
  'missing-ids': "Couldn't resolve this project. Try reloading.",
  'generation-failed': "The prototype couldn't be generated. Try again.",
  'storage-failed': "Couldn't save the prototype. Try again.",
  busy: 'Someone else is modifying this prototype right now. Try again in a moment.',
};

export const friendlyPrototypeError = (error: Error): Error =>
  withSentence(error, sentences, 'Something went wrong generating the prototype.');
