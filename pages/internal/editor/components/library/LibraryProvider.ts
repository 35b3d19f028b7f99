import type { IconName } from '#common/icons.ts';
import type { Point } from '#common/utils/geometry.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

/** An item of the library panel that can go into a frame. */
export interface LibraryItem<Payload = unknown> {
  readonly label: string;
  /**
   * The address of its picture, or an SVG text, which then shows in the letters of the window. It is only read for what comes into view.
   * Where it is empty, the provider draws the `face`.
   */
  readonly thumb: string;
  /** The address of one that moves. It shows while the pointer rests on the tile. */
  readonly thumbMotion?: string;
  /** An SVG text that plays, where the `thumb` is an SVG text too; empty for what does not move. */
  drawMotion?(): string;
  readonly group?: string;
  /** Tells its provider what it is: plain data, which this machine keeps for what is used often. */
  readonly payload: Payload;
}

export interface LibraryPack {
  readonly id: string;
  readonly name: string;
  /** The address of a small picture. */
  readonly icon?: string;
  /** One of the window's icons, in place of the picture. */
  readonly sign?: IconName;
  /** The size of the tiles, if it differs from that of the tab. */
  readonly tile?: TileSize;
}

/** The least width and the height of a tile. One without a caption shows its name when the pointer rests on it. */
export interface TileSize {
  readonly size: readonly [width: number, height: number];
  readonly hasCaption: boolean;
}

export interface LibraryTab {
  readonly id: string;
  readonly label: string;
  readonly packs: readonly LibraryPack[];
  readonly tile: TileSize;
  /** Shows first. */
  readonly savedPack?: string;
  /** A search can reach all packs: the user is offered that, and has it from the start with "all". */
  readonly searchServer?: boolean | 'all';
  /** Every search is the provider's, and none is made among what shows. */
  readonly searchRemote?: boolean;
  readonly searchPlaceholder?: string;
  /** A line under the name of the pack. */
  readonly packHint?: string;
  /** Only the first group is open at the beginning. */
  readonly opensFirstGroup?: boolean;
  /** The entries recolour the frame: brand kits add their colours, and none of them counts as used often. */
  readonly hasColors?: boolean;
  /** The user looks after its templates. */
  readonly staff?: boolean;
  /** The user may add the frame to its templates. */
  readonly canSubmit?: boolean;
}

export interface LibraryConfig {
  readonly tabs: readonly LibraryTab[];
  /** The name under which the templates of these frames are kept. They get a tab, after the first one. */
  readonly templates?: TemplatedFrameKind;
  /** The templates have a tab before anything is known of their categories. */
  readonly templatesAlways?: boolean;
  /** Enter in the search puts the first match into the frame. */
  readonly enterAddsFirst?: boolean;
  /** Hangs at the pointer while something is dragged. */
  readonly dropHint?: string;
  /** The pack that begins with what this user takes most often. */
  readonly leadingPack?: string;
  /** The pack that has all that this user takes, where there is only one. */
  readonly usedPack?: string;
}

export type TemplatedFrameKind = 'design' | 'wireframe' | 'videomaker';

export interface LibraryRequest {
  readonly tab: string;
  readonly pack: string;
  readonly query: string;
  readonly allPacks: boolean;
  /** What the page before named as `next`. */
  readonly next?: string | undefined;
}

export interface LibraryPage<Payload = unknown> {
  readonly items: readonly LibraryItem<Payload>[];
  /** The start of the next page; nothing when all have come. */
  readonly next?: string | undefined;
}

/**
 * What the library panel offers for one kind of frame. It lies beside the kind, in `library.ts`, with its line in `providers.ts`, and
 * loads when a frame of that kind first opens the panel. It remembers no frame: the panel hands it over each time.
 */
export interface LibraryProvider<Frame extends QZ_Component = QZ_Component, Payload = unknown> {
  config(comp: Frame): LibraryConfig | Promise<LibraryConfig>;
  /** What the leading pack has besides what is used often. */
  commonItems?(comp: Frame): readonly LibraryItem<Payload>[] | Promise<readonly LibraryItem<Payload>[]>;
  /** What is used often, as it looks now. What this does not answer shows the picture that was kept of it. */
  usedItems?(payloads: readonly Payload[]): Promise<readonly LibraryItem<Payload>[]>;
  list(comp: Frame, request: LibraryRequest): LibraryPage<Payload> | Promise<LibraryPage<Payload>>;
  /** Draws what has no `thumb`. */
  face?(payload: Payload): unknown;
  /**
   * Places an item at a point of the page; without one, where the user sees the frame. It is the operation that the frame's own tools use.
   */
  place(comp: Frame, payload: Payload, at?: Readonly<Point>): unknown;
}
