/**
 * Types for linebreak, whose nextBreak returns null after the last break.
 */
declare module 'linebreak' {
  export default class LineBreaker {
    constructor(text: string);
    nextBreak(): { position: number; required: boolean } | null;
  }
}
