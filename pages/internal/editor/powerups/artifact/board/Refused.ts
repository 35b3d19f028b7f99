/** A refusal. Its message is the word that the application gets as its answer. */
export class Refused extends Error {}
