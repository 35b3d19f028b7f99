/** A family of kinds in the palette: the default export of the `catalogue.ts` in its folder. */
export interface Family {
  /** The position among the families, the lowest first. */
  readonly order: number;
  /** One line for each kind, by the group that it stands in. Families that name the same group share it. */
  readonly groups: Readonly<Record<string, readonly QZ_ComponentItem[]>>;
}

/** An item of the palette. */
export interface QZ_ComponentItem {
  /** The name of its kind, or the id of a saved component. */
  readonly n: string;
  /** The label. */
  readonly l: string;
  /** What it is, where the label is a name. */
  readonly role?: string;
  /** The kind that does what this one only draws. */
  readonly draws?: string;
  /** Further words that find it. */
  readonly words?: string;
  /**
   * The kind only shows what comes from elsewhere, as an empty frame or a player does. A search for "video" finds the kind first that makes
   * one.
   */
  readonly isHolder?: boolean;
  /** The lines and the solid parts of its picture, as SVG paths in a box of 96 by 56. */
  readonly outline?: string;
  readonly solid?: string;
  /** The kind needs the service: a board in a file does not offer it. */
  readonly o?: boolean;
  /** Only boards offer it. */
  readonly isOfBoards?: boolean;
  /** Offered to our own staff only. */
  readonly staff?: boolean;
  /** The menus of a board that list it, such as "frames". */
  readonly tags?: readonly string[];
  /**
   * The item is a saved component. The fields below are its content, its pack, its filter there, and the picture that was chosen for it.
   */
  readonly pack?: boolean;
  readonly data?: string;
  readonly packid?: string;
  readonly filter?: string;
  readonly thumbnail?: string;
}

export function kind(n: string, l: string, words: string, outline: string, solid = ''): QZ_ComponentItem {
  return { n, l, words, outline, solid };
}
