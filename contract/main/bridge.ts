import type { SignedInUser } from './login.ts';
import type { SharedValues } from './shared-values.ts';

/** What the page server puts into each of our pages, as JSON in `<script id="main-process" type="application/json">`. */
export interface BridgeSnapshot {
  values: SharedValues;
  /** The signed-in user, for pages that ask the service at once. All others ask the main process. */
  user?: SignedInUser | undefined;
}

/** One message on the bridge's socket. Bytes travel as `{ "$bytes": "base64" }`. */
export type ToMain = { call: number; operation: string; given: unknown[] };
/**
 * Here bytes go ahead of their message, in binary ones, and `{ "$bytes": [first, end] }` tells which of these they are: to read a large file out of
 * one text would hold the page up.
 */
export type ToPage =
  | { answer: number; value?: unknown; error?: string }
  | { shared: keyof SharedValues; value: unknown }
  | { message: string; value: unknown };
