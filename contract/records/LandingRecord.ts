/** The page on which the application starts for a user. */
export interface LandingRecord {
  /** "new" is the workspace window; anything else the classic dashboard. */
  layout: string;
  /** The account has no older layout to go back to. */
  locked: boolean;
  /** `stamp` is its drawing type. */
  project?: { id: string; stamp?: string; readonly?: boolean; spaceId?: string | null; company?: string };
  /** The workspace for the first board, when there is no project. Missing when none is to be made. */
  spaceId?: string | null;
}

export interface WhatsNewRecord {
  v: string;
  /** The day on which the user last closed the card, as "2026-03-05"; empty before that. */
  since: string;
  /** The newest first. */
  entries: WhatsNewEntry[];
}

export interface WhatsNewEntry {
  day: string;
  title: string;
  text: string;
  image?: string;
  link?: string;
  /** What "Show me" does: it adds a component of a kind, or presses the button with an id. */
  action?: { add: string } | { press: string };
}
