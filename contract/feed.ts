/** Takes a JSON object with `url`, and answers a `Feed`. */
export const feedPath = '/call/api/feed';

/** Plain texts; empty where the feed has none. */
export interface FeedItem {
  readonly title: string;
  readonly description: string;
  readonly link: string;
  readonly image: string;
  /** The date as the feed gives it. */
  readonly date: string;
}

export interface Feed {
  readonly title: string;
  readonly items: readonly FeedItem[];
}

export const mostFeedItems = 50;
