/** Takes a JSON object with the `url` of a web site, and answers a `SiteMap`. */
export const siteMapPath = '/call/api/sitemap';

export interface SiteMap {
  /** The addresses of its pages. */
  readonly pages: readonly string[];
  /** How many there are; not all of them may be in the list. */
  readonly total: number;
  /** Maps that the site refers to, and does not hand out to a program. */
  readonly blocked: readonly string[];
}
