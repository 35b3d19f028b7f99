/*
 * Takes a script as text and gives back its frames. Line ends and scene numbers are first put into
 * one form, then a kind is chosen, by the caller, the ending of the file name or the text itself,
 * in that order, and the reader of that kind is imported and run. Wrapping frames as a storyboard
 * of one scene is a separate step, which the reading does not call.
 */
import { type ImportFrame, markSceneNumbers, type ReadScript, type Script, type ScriptOptions, sceneHeading } from './script.ts';

interface Kind {
  readonly name: string;
  /** The endings of its files. */
  readonly extensions: readonly string[];
  readonly load: () => Promise<ReadScript>;
}

/** The kinds of scripts. Each reader loads with the first script of its kind. */
export const scriptKinds = {
  fdx: { name: 'Final Draft', extensions: ['.fdx'], load: async () => (await import('./fdx.ts')).readFDX },
  fountain: { name: 'Fountain', extensions: ['.fountain', '.spmd'], load: async () => (await import('./fountain.ts')).readFountain },
  plaintext: { name: 'Plain text', extensions: ['.txt'], load: async () => (await import('./plain-text.ts')).readPlainText },
} as const satisfies Readonly<Record<string, Kind>>;

export type ScriptKind = keyof typeof scriptKinds;
/**
 * Looks at own keys only, so "toString" is no kind, and minds the case, so "FDX" is none either.
 */
const isKind = (name: string): name is ScriptKind => Object.hasOwn(scriptKinds, name);

/** Reads a script. Rejects with a sentence that says why there are no frames. */
export async function readScript(written: string, format = 'auto', options: ScriptOptions = {}): Promise<Script> {
  // Has to come before the detection: "12A  INT. BAR  12A" begins with a number and shows no sign
  // of a screenplay until it has become "INT. BAR #12A#".
  const text = markSceneNumbers(written);
  const kind = format && format !== 'auto' ? format : detectFormat(text, options.filename);
  if (!isKind(kind)) throw new Error(`Unknown parser type: ${kind}`);
  // The catch covers the import alone; what the reader itself throws reaches the caller unchanged.
  const read = await scriptKinds[kind].load().catch((error) => {
    console.error(error);
    throw new Error(`Failed to load parser: ${kind}`);
  });
  return read(text, options);
}

export const extensionOf = (filename: string): string => filename.slice(filename.lastIndexOf('.') + 1).toLowerCase();

export const kindOfFile = (filename: string): ScriptKind | undefined =>
  (Object.keys(scriptKinds) as ScriptKind[]).find((kind) =>
    (scriptKinds[kind].extensions as readonly string[]).includes(`.${extensionOf(filename)}`),
  );

export function detectFormat(text: string, filename = ''): ScriptKind {
  // Without a dot the whole name would be taken as its ending, and a file called "fountain" would
  // pass for ".fountain".
  const ofFile = filename.includes('.') ? kindOfFile(filename) : undefined;
  if (ofFile) return ofFile;
  if (/^\s*(?:<\?xml|<FinalDraft)/.test(text)) return 'fdx';
  return isFountainFormat(text) ? 'fountain' : 'plaintext';
}

/** What a line may show, and how much that says. */
const signs: readonly (readonly [RegExp, number])[] = [
  [sceneHeading, 3],
  [/^[A-Z\s]+TO:$/, 2],
  [/^(?:Title|Credit|Author|Source|Draft date|Contact):/i, 2],
  [/^\../, 1],
  [/^@/, 1],
  [/^>(?!.*<$)/, 1],
];

export function isFountainFormat(text: string): boolean {
  const lines = text.split('\n', 100).map((line) => line.trim());
  const points = lines.flatMap((line) => signs.map(([sign, points]) => (sign.test(line) ? points : 0)));
  // One scene heading is enough with its 3 points. One "Title:" line has 2 and is not; two such
  // lines have 4.
  return points.reduce((sum, each) => sum + each, 0) >= 3;
}

interface BoardOptions {
  readonly boardTitle?: string;
  readonly sceneName?: string;
  readonly sceneColor?: string;
  readonly theme?: string;
  readonly frameSize?: string;
}

/** A storyboard of its own. Its frames get their ids when it comes onto the board. */
export function toStoryboardData(frames: readonly ImportFrame[], options: BoardOptions = {}) {
  const { boardTitle, sceneName, sceneColor, theme, frameSize } = options;
  // An empty name gets the default just as a missing one does.
  const scene = { id: `scene_imported_${Date.now()}`, title: sceneName || 'Imported Script', isDefault: true };
  return {
    scenes: [{ ...scene, color: sceneColor || '#e94560', frames }],
    settings: {
      boardTitle: boardTitle || 'Imported Storyboard',
      theme: theme || 'light',
      showMetadata: true,
      frameSize: frameSize || 'medium',
    },
  };
}
