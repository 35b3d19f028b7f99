/** What one makes a frame of, as the import hands it over. It has no id yet. */
export interface ImportFrame {
  id: null;
  /** The number of the frame, from 1. */
  sequence: number;
  title: string;
  description: string;
  /** What it was made of. */
  type: string;
  sceneNumber?: string | null;
  /** The first who speaks in it, and what they say. */
  character?: string | null;
  dialogue?: string | null;
  action?: string;
  metadata?: Record<string, string>;
}

/** What a reader makes of a text. */
export interface Script {
  title: string;
  frames: ImportFrame[];
  metadata: Record<string, unknown>;
  /** What has kept it from reading more. */
  warnings: string[];
  /** The parts of a screenplay. */
  tokens?: readonly object[];
  /** What its writers have noted in a screenplay. */
  notes?: string[];
}

/** How much of a screenplay makes a frame. */
export const frameModes = { scene: 'Each scene', action: 'Each paragraph of action', dialogue: 'Each speech' } as const;
export type FrameMode = keyof typeof frameModes;

export interface ScriptOptions {
  readonly frameMode?: FrameMode;
  /** The name of the file, which also tells the format. */
  readonly filename?: string;
}

export type ReadScript = (text: string, options?: ScriptOptions) => Script;

export const withoutReturns = (text: string): string => text.replace(/\r\n?/g, '\n');

/** How the heading of a scene begins in every screenplay. */
export const sceneHeading = /^(?:INT\.?\/EXT|INT|EXT|EST|I\/E)[.\s]/i;

/** How one scene gives way to another. It makes no frame. */
export const transition = /^(?:[A-Z\s]+TO:|FADE (?:IN|OUT|TO BLACK)[.:]?)$/;

/** A shooting script has the number of a scene on both sides of its heading, "12A  INT. KITCHEN - DAY  12A", and a star where it was revised. */
const numberedHeading =
  /^[^\S\n]*([A-Z]?\d{1,3}[A-Z]{0,2})\.?[^\S\n]+((?:INT|EXT|EST|I\/E)[.\s/][^\n]*?)(?:[^\S\n]+\1\.?)?(?:[^\S\n]+\*+)?[^\S\n]*$/gm;

/** Puts the scene numbers of a screenplay where Fountain has them: "INT. KITCHEN - DAY #12A#". */
export const markSceneNumbers = (text: string): string => withoutReturns(text).replace(numberedHeading, '$2 #$1#');

/** Separates the heading of a scene from the number that Fountain writes behind it. */
export function cutSceneNumber(heading: string): { title: string; sceneNumber: string | null } {
  const [mark, sceneNumber = null] = /#([^#\s]+)#$/.exec(heading) ?? [''];
  return { title: heading.slice(0, heading.length - mark.length).trim(), sceneNumber };
}
