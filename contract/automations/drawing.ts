import type { PlacedItem } from './placing.ts';

/** What the AI has made, as `showResults` of an editor takes it. */
export interface MadeContent {
  readonly aitype: string;
  readonly comp?: string;
  readonly data: Readonly<Record<string, unknown>>;
  readonly [field: string]: unknown;
}

/** What the AI is asked for, where the window has to tell what is there. */
export interface DrawingWish {
  readonly prompt: string;
  readonly content?: string;
  readonly modeltype?: string;
}

/** What a hidden window of its owner puts onto a board for a run. */
export interface RunDrawing {
  readonly run: string;
  /** Proves that the drawing belongs to the window. */
  readonly claim: string;
  readonly board: {
    readonly id: string;
    readonly company: string;
    readonly title: string;
    /** The board does not exist yet: the window makes it in this space. */
    readonly isNew: boolean;
    readonly space: { readonly id: string; readonly clientid: string };
  };
  readonly what:
    | { readonly kind: 'made'; readonly made: MadeContent }
    | {
        readonly kind: 'items';
        readonly type: string;
        readonly items: readonly PlacedItem[];
        readonly itemId?: string;
        /** The title of a new component. */
        readonly title?: string;
      }
    | { readonly kind: 'update'; readonly itemId: string; readonly how: 'add' | 'rewrite'; readonly wish: DrawingWish };
  /** The last step sends a picture of it. */
  readonly isPictured: boolean;
}
