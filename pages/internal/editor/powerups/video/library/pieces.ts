import type { DesignPageSize, ElementDraft, LibraryPiece, PageGround } from '../../design/library/builders.ts';
import { look, type PieceColors } from './look.ts';

/** Turns the lengths of a piece into whole pixels of its scene. */
export type Sizer = (length: number) => number;

/** The largest part of a scene that a piece takes which has to fit. */
const most = 0.9;

/**
 * How large the pieces of a family are follows from the shorter side of the scene. One that says how wide or high it is fits into the scene
 * whatever the shape of that.
 */
const scaleFor = ({ w, h }: DesignPageSize, wide: number, factor: number, tall: number) =>
  most * Math.min((Math.min(w, h) * factor) / 1080, w / wide, h / tall);

export function big(scene: DesignPageSize, wide: number, factor: number): Sizer {
  const scale = scaleFor(scene, wide, factor, 0);
  return (length) => Math.round(length * scale) + 0;
}

/** A code, and what tells this group from all others. */
const groupId = (code: string) =>
  code +
  Math.floor(Math.random() * 36 ** 4)
    .toString(36)
    .padStart(4, '0');

function grouped(els: readonly ElementDraft[], code: string): readonly ElementDraft[] {
  const g = code && els.length > 1 && groupId(code);
  return g ? els.map((element) => ({ ...element, g })) : els;
}

/** The pieces that are so many times as large as others. */
export const family = (factor: number) => ({
  /**
   * A piece in its own lengths, from its upper left corner. What is `wide`, or `[wide, tall]`, in them fits into every scene; else 0. Its
   * elements are a group, whose id begins with the code.
   */
  mi: (
    key: string,
    label: string,
    code: string,
    extent: number | readonly [wide: number, tall: number],
    build: (colors: PieceColors) => readonly ElementDraft[],
  ): LibraryPiece => ({
    key,
    label,
    local: true,
    colored: true,
    els(scene) {
      const [wide, tall] = typeof extent === 'number' ? [extent, 0] : extent;
      const scale = scaleFor(scene, wide, factor, tall);
      return grouped(build(look(scene)), code).map((element) => resized(element, scale));
    },
  }),

  /** A piece in pixels of the scene, against its edges or centre, where it stays. Without a code each element stands alone. */
  pi: (
    key: string,
    label: string,
    code: string,
    build: (scene: PageGround, z: Sizer, colors: PieceColors) => readonly ElementDraft[],
    fills: 'front' | 'back' = 'front',
  ): LibraryPiece => ({
    key,
    label,
    fills,
    colored: true,
    els: (scene) => grouped(build(scene, big(scene, 0, factor), look(scene)), code),
  }),
});

/** A value with all its lengths in whole pixels of another scale. Letters are rather smaller, so that they stay on their line. */
function resized<Value extends object>(value: Value, scale: number): Value {
  const change = (name: string, field: unknown) => {
    if (typeof field === 'object' && field && !Array.isArray(field)) return resized(field, scale);
    if (typeof field !== 'number' || !lengths.has(name)) return field;
    const length = field * scale;
    if (name === 'size') return Math.max(1, Math.floor(length));
    return name === 'x' || name === 'y' ? Math.round(length) + 0 : Math.max(Math.sign(field), Math.round(length));
  };
  return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, change(name, field)])) as Value;
}

const lengths = new Set(['x', 'y', 'w', 'h', 'size', 'sw', 'radius', 'pad', 'blur']);
