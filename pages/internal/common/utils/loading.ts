/** What the picture viewer shows; without `src` and `fallback` an entry is left out. */
export interface Picture {
  src?: string;
  /** Shown when `src` is missing or fails. */
  fallback?: string;
  /** Where the whole picture or the video opens. */
  href?: string;
  name?: string;
  /** A second line under the name. */
  sub?: string;
  kind?: 'image' | 'video' | 'youtube';
  /** The smallest width in pixels. */
  minWidth?: number;
  /** A button that closes the viewer and then runs. */
  action?: { label: string; run: () => void };
}

declare global {
  interface QZ_Main {
    /** Pages that have these modules say how to load them: `() => import('../modules/…')`. */
    loadPictureViewer?: () => Promise<{ QZ_PictureViewer: { open(pictures: readonly Picture[], start: number): void } }>;
    loadFramePalette?: () => Promise<unknown>;
  }
}

const scripts = new Map<string, Promise<void>>();
const styleSheets = new Set<string>();

/** Runs scripts that are no modules of ours, each once per page; a failed one is fetched again by the next call. */
export async function loadsScripts(paths: readonly string[]): Promise<void> {
  await Promise.all(paths.map(loadScript));
}

/** Adds style sheets, each once per page. It does not wait for one that an earlier call has asked for. */
export async function loadsCSS(paths: readonly string[], prefix = ''): Promise<void> {
  const missing = paths.map((path) => prefix + path).filter((address) => !styleSheets.has(address));
  for (const address of missing) styleSheets.add(address);
  await Promise.all(missing.map((href) => loaded(Object.assign(document.createElement('link'), { rel: 'stylesheet', href }))));
}

/** Loads the panel of frames once; a failed load is tried again by the next call. */
export async function loadFramePalette(): Promise<void> {
  if (!qz_main.loadFramePalette) throw new Error('This page has no frame palette');
  await qz_main.loadFramePalette();
}

/** Without a viewer, a frame opens its picture in a new window. */
export function canViewPictures(): boolean {
  return qz_main.loadPictureViewer !== undefined;
}

export async function viewPictures(pictures: readonly Picture[] | null | undefined, start = 0): Promise<void> {
  if (!pictures?.length) return;
  // A viewer that cannot be loaded shows nothing.
  const module = await qz_main.loadPictureViewer?.().catch(() => undefined);
  module?.QZ_PictureViewer.open(pictures, start);
}

function loadScript(src: string): Promise<void> {
  const known = scripts.get(src);
  if (known) return known;
  const loading = loaded(Object.assign(document.createElement('script'), { src }));
  scripts.set(src, loading);
  loading.catch(() => scripts.delete(src));
  return loading;
}

function loaded(element: HTMLScriptElement | HTMLLinkElement): Promise<void> {
  return new Promise((resolve, reject) => {
    element.onload = () => resolve();
    element.onerror = () => reject(new Error(`Could not load ${element instanceof HTMLLinkElement ? element.href : element.src}`));
    document.head.append(element);
  });
}
