/**
 * Takes a JSON object with `code`, and answers the address of a page in which it runs. The address works once. A user who is not signed in
 * to a team names the public board that shows it behind the address, as `?projectId=…`.
 */
export const embeddedCodePath = '/embedded';

/** How many letters a block of HTML may have. */
export const longestCode = 1_000_000;

/** What such a page tells the window around it. */
export interface EmbeddedHeight {
  readonly embeddedHeight: number;
}
