import { fullFamily, quotedFamily, whenWeightsLoaded } from '#common/fonts/local-fonts.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { runsOf } from '#contract/powerups/design/marks.ts';
import { type DesignElement, type DesignPage, FONT_NAME } from '#contract/powerups/design.ts';
import { stylesPath } from '#contract/web-fonts.ts';

export interface FontSpec {
  readonly font: string;
  /** 400 when it is missing. */
  readonly weight?: number;
  readonly italic?: boolean;
  /** What is written in it: further scripts have files of their own. */
  readonly text?: string;
}

export type Labelled = Extract<DesignElement, { font: string }>;
export const hasFont = (element: DesignElement): element is Labelled => 'font' in element;

/** A face as style sheets write it. */
export const faceOf = ({ font, weight = 400, italic }: FontSpec, size = 40): string =>
  `${italic ? 'italic ' : ''}${weight} ${size}px ${drawnFontFamily(font)}`;

const families = new Map<string, string>();

/** The names that the faces of a font may have. */
export const faceNames = (font: string): string[] => [
  ...new Set([fullFamily(font), font, ...(font === 'Inter' ? ['Inter Variable'] : [])]),
];

/** The font family of a text in CSS. Before its faces are there, its own regular ones stand in, or the window's. */
export function drawnFontFamily(font: string): string {
  const known = families.get(font);
  if (known) return known;
  const family = [...faceNames(font).map(quotedFamily), 'sans-serif'].join(', ');
  families.set(font, family);
  return family;
}

/** The weight and slant of a run within a text. */
export const runStyle = ({ weight = 400, italic }: Omit<FontSpec, 'font'>, run: { b?: true; i?: true }): Omit<FontSpec, 'font'> => ({
  weight: run.b ? Math.max(700, weight) : weight,
  italic: Boolean(italic || run.i),
});

/** The address of a family's style sheet, for drawings that are shown elsewhere. */
export const fontHref = (name: string): string => `${QZ_Global.serverURL()}${stylesPath}?${new URLSearchParams({ family: name })}`;

/** The faces that a page needs, each once. What labels itself has a regular and a bold one. */
export function fontSpecs({ els }: Pick<DesignPage, 'els'>): FontSpec[] {
  const specs = new Map<string, FontSpec>();
  const add = (spec: FontSpec) => {
    const key = faceOf(spec);
    specs.set(key, { ...spec, text: `${specs.get(key)?.text ?? ''}${spec.text}` });
  };
  for (const element of els) {
    if (element.type === 'text') {
      const { font, weight = 400, italic = false, text } = element;
      add({ font, weight, italic, text });
      for (const run of runsOf(text)) if (run.b || run.i) add({ font, ...runStyle(element, run), text: run.t });
    } else if (hasFont(element)) {
      for (const weight of [400, 700]) add({ font: element.font, weight, italic: false, text: JSON.stringify(element) });
    }
  }
  return [...specs.values()];
}

/** Starts loading these faces. Drawings that were measured without them are told by `document.fonts` when they are there. */
export function loadFonts(specs: readonly FontSpec[]): void {
  void whenFonts(specs, 0);
}

/** Resolves when the faces are there, or after so many milliseconds. */
export async function whenFonts(specs: readonly FontSpec[], ms: number): Promise<void> {
  const wanted = specs.filter(({ font }) => FONT_NAME.test(font));
  if (wanted.length === 0) return;
  const loading = wanted.map(async (spec) => {
    await whenWeightsLoaded(spec.font);
    await document.fonts.load(faceOf(spec), spec.text);
  });
  // What was measured before is forgotten once the page has heard of the new faces. Without any, asking for that has it laid out at once.
  const all = Promise.allSettled(loading).then(() => (document.fonts.status === 'loading' ? document.fonts.ready : undefined));
  await Promise.race([all, new Promise((resolve) => setTimeout(resolve, ms))]);
}
