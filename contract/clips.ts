/**
 * What a clip can hold. `html` is JSON text with the page's markup and facts, `paint` the JSON text of its `PaintObject`s, `events` that of
 * what the pointer did in a recording.
 */
export const clipParts = ['html', 'paint', 'image', 'video', 'events'] as const;
export type ClipPart = (typeof clipParts)[number];

/** "clip:image" is a part of a page as a picture, "clip:video" a recording of a tab. */
export type ClipKind = 'clip:page' | 'clip:image' | 'clip:video';

/** Something that a user has taken from a web page, waiting to become content. */
export interface Clip {
  readonly uid: string;
  readonly kind: ClipKind;
  /** The ids by which the contents are read. */
  readonly parts: { readonly [Part in ClipPart]?: string };
  readonly label: string;
  /** The host of the web page that the clip is from. */
  readonly host: string;
  readonly url: string;
  /** A small picture as a data address; empty for none. */
  readonly thumb: string;
  readonly createdAt: number;
  /** The words with which it was taken. */
  readonly prompt: string;
  readonly durationMs: number;
  readonly w: number;
  readonly h: number;
}

/** A clip as the browser hands it over: the service adds whose it is and when it came. */
export type NewClip = Omit<Clip, 'parts' | 'createdAt'>;

/** The `html` of a clip. A part of a page has no `pagedata`. */
export interface ClippedPage {
  readonly pagedata: string;
  readonly metadata: ClipMetadata;
}

export interface ClipMetadata {
  /** What the user typed. */
  readonly caption: string;
  readonly title: string;
  readonly domain: string;
}

/** The board that the user had open last. */
export interface LastBoard {
  readonly title: string;
}

/** What the extension hears of the box. */
export interface BoxState {
  readonly count: number;
  readonly board: LastBoard | null;
}

/** The paths at which the extension calls the service. Each takes the `key` of a browser. */
export const clipPaths = { state: 'clips/state', part: 'clips/part', add: 'clips/add', open: 'clips/open' } as const;

/** A key as the user takes it along: where the service is, and the secret. */
export const writeClipKey = (service: string, secret: string): string => `${service}#${secret}`;
