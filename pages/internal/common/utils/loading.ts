/** A picture for the viewer; without `src` and `fallback` it is left out. */
export interface ViewerPicture {
  src?: string;
  /** Shown when `src` is missing or fails. */
  fallback?: string;
  /** The address at which the whole picture or the video opens. */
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
    loadPictureViewer?: () => Promise<{ QZ_PictureViewer: { open(pictures: readonly ViewerPicture[], start: number): void } }>;
  }
}

/** Whether this window has a picture viewer. Without one, a frame opens its picture in a new window. */
export function canViewPictures(): boolean {
  return qz_main.loadPictureViewer !== undefined;
}

export async function viewPictures(pictures: readonly ViewerPicture[] | null | undefined, start = 0): Promise<void> {
  if (!pictures?.length) return;
  // A viewer that cannot be loaded shows nothing.
  const module = await qz_main.loadPictureViewer?.().catch(() => undefined);
  module?.QZ_PictureViewer.open(pictures, start);
}
