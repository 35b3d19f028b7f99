/** Answers the application with this word. */
export class Refused extends Error {}
