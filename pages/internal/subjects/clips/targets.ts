import type { Clip, ClipKind, ClipPart } from '#contract/clips.ts';
import type { ClipSource } from './QZ_Snipjar.ts';

/** A kind of content that a clip can become. */
export interface ClipTarget {
  readonly label: string;
  /** What a clip must have for it. */
  readonly needs: ClipPart;
  /** The target is made of what the page says, which a part of a page lacks. */
  readonly content?: boolean;
  /** The key of the same thing in the page's own looks. */
  readonly hifi?: string;
  /** The target can do without the pictures of the page. */
  readonly images?: boolean;
  /** The target can be drawn as if by hand. */
  readonly sketchy?: boolean;
  /** Brings clips onto the page, and answers those that are there. */
  bring(wanted: WantedClips): Promise<readonly Clip[]>;
}

export interface WantedClips {
  readonly clips: readonly Clip[];
  readonly source: ClipSource;
  readonly images: boolean;
  readonly sketchy: boolean;
  /** The words with which they were taken, each once. */
  readonly prompt: string;
}

/** The targets of clips by their keys, in the order in which they are offered. */
export type ClipTargets = Readonly<Record<string, ClipTarget>>;

/** What a clip most likely becomes. */
const preferred: Readonly<Record<ClipKind, readonly string[]>> = {
  'clip:page': ['wireframe', 'screen'],
  'clip:image': ['image'],
  'clip:video': ['video'],
};

export const clipKindNames: Readonly<Record<string, string>> = { 'clip:page': 'Page', 'clip:image': 'Picture', 'clip:video': 'Recording' };

/** The keys that a clip is offered, and the one that it starts with. */
export function targetsFor({ kind, parts }: Pick<Clip, 'kind' | 'parts'>, targets: ClipTargets): { targets: string[]; picked: string } {
  const hasContent = parts.html !== undefined && kind !== 'clip:image';
  const richer = new Set(Object.values(targets).map(({ hifi }) => hifi));
  const offered = Object.entries(targets).flatMap(([key, { needs, content }]) =>
    parts[needs] !== undefined && (hasContent || !content) && !richer.has(key) ? key : [],
  );
  return { targets: offered, picked: preferred[kind]?.find((key) => offered.includes(key)) ?? offered[0] ?? '' };
}

/** Groups clips that follow each other and become the same, so that they are brought in together. */
export function groupsOf<Row extends { readonly target: string }>(rows: readonly Row[]): Row[][] {
  const groups: Row[][] = [];
  for (const row of rows) {
    const last = groups.at(-1);
    if (last?.[0]?.target === row.target) last.push(row);
    else groups.push([row]);
  }
  return groups;
}
