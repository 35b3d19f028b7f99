import type { RoomMember } from '../rooms/room.ts';

/** A rectangle in page units. */
export interface PageArea {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** What one picture or one page of a PDF shows. */
export interface Sheet {
  /** Saved forms of pages, or library documents; the bottom one first. */
  readonly layers: readonly string[];
  /** The text of an SVG that lies beneath them, with its corner in that of the area. */
  readonly drawing?: string;
  /** What each component shows in the window, by its `cid`, such as the month of a calendar: no saved form has that. */
  readonly places?: Readonly<Record<string, unknown>>;
  /** The part that shows. Where it is missing, all that the layers show, with a little room around. */
  readonly area?: PageArea;
  /** The area ends below what lies lowest once all is drawn, whatever height was stored for that. */
  readonly growth?: SheetGrowth | undefined;
  /** What is too long to be read on one page only begins here, as it follows on pages of its own. */
  readonly isFollowed?: boolean;
  /** A colour as CSS has it; without it the picture is transparent. */
  readonly background?: string;
  /** Frames show their names, and where they end. */
  readonly isBoard?: boolean;
  /** The board has a dark colour: dark ink that lies on nothing else shows light, as it does there. */
  readonly isDarkBoard?: boolean;
  /** Shows only these components, by their `cid`, and those also where they are hidden. */
  readonly only?: readonly string[];
  /** Leaves out callouts, and what is marked as an annotation. */
  readonly hidesCallouts?: boolean;
  /** Its one component shows whole, over as many pages of a PDF as that takes: the size of the layout is that of a page. */
  readonly isOnPages?: boolean;
  /** No component is turned. */
  readonly isUpright?: boolean;
  /** The picture of a template, which others see than the members of the project: it does not say who they are. */
  readonly isTemplate?: boolean;
  /** The comments: marked by their numbers, and listed beside the area. */
  readonly notes?: readonly SheetNote[];
}

export interface SheetGrowth {
  /** How much room there is below. */
  readonly room: number;
  /** The least height of the area. */
  readonly least: number;
}

export interface SheetNote {
  readonly x: number;
  readonly y: number;
  readonly messages: readonly { readonly author: string; readonly text: string }[];
}

/** The project from which the pictures and fonts of a sheet come, and the people that it shows. */
export interface SheetProject {
  readonly id: string;
  readonly company: string;
  /** The address of a local project's folder. */
  readonly folder?: string;
  /** The section of the project's file that has the fonts. */
  readonly fonts: string;
  /** The members as the window that asks knows them now. */
  readonly members: readonly RoomMember[] | undefined;
}

/** An area of a sheet that can be clicked, and where the click leads. */
export interface Hotspot {
  readonly box: PageArea;
  readonly action: { readonly type: string; readonly pageid?: string; readonly compid?: string; readonly weburl?: string };
  /** What the click shows, hides or replaces on the page. */
  readonly changes?: readonly { readonly id: string; readonly type: string }[];
}

/** The size of a sheet and its hotspots, in page units from the sheet's corner. */
export interface SheetLayout {
  readonly width: number;
  readonly height: number;
  readonly hotspots: readonly Hotspot[];
  /** False where something on it did not show in time, and is missing. */
  readonly isWhole: boolean;
  /** The components that are larger than a page can show, by their `cid`: the rest is scrolled to. */
  readonly cut?: readonly string[];
  /** What is too long to be read there only begins. */
  readonly isBegun?: boolean;
}

export interface DrawnSheet extends SheetLayout {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** The scale of a PDF whose page would be longer than the browser prints. */
  readonly scale?: number;
  /** The files that follow, of a sheet that `isOnPages`. */
  readonly more?: readonly Uint8Array<ArrayBuffer>[];
}

/** A PDF has one page, but for a sheet that `isOnPages`, and its text is text. A picture has `scale` pixels for a page unit. */
export type SheetFormat = { readonly type: 'pdf' } | { readonly type: 'png'; readonly scale: number };

export interface SheetOperations {
  /** Has a hidden window draw it, once its fonts, pictures and frames have loaded. `drawing` is an id for `stopSheet`. */
  drawSheet(project: SheetProject, sheet: Sheet, format: SheetFormat, drawing: string): Promise<DrawnSheet>;
  /** Nobody waits for this drawing any more: it fails, and the next one has its turn. */
  stopSheet(drawing: string): Promise<void>;
  /** Opens that window ahead of its first sheet. */
  prepareSheets(project: SheetProject): Promise<void>;
}

/** The browser prints no longer page than this, in pixels: a larger one comes to the paper at this scale. */
export const printableScale = ({ width, height }: Pick<PageArea, 'width' | 'height'>): number =>
  Math.min(1, longestPrinted / Math.max(width, height));
const longestPrinted = 87_000;

/** A picture that would be too large for the browser and for other programs gets a smaller scale. */
export function possibleScale({ width, height }: Pick<PageArea, 'width' | 'height'>, wanted: number): number {
  const [longestSide, mostPixels] = [16_000, 100_000_000];
  return Math.min(wanted, longestSide / Math.max(width, height), Math.sqrt(mostPixels / (width * height)));
}

/** Whether the words of something so large can at least be guessed on a picture. */
export const isReadable = (size: Pick<PageArea, 'width' | 'height'>): boolean => possibleScale(size, 1) >= 0.3;
