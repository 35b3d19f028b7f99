interface Size {
  readonly width: number;
  readonly height: number;
}

interface Place {
  readonly x: number;
  readonly y: number;
}

type Part = Place & Size;

/** What is done to a picture, in this order: cut, turned over, made grey. */
export interface PictureEdits {
  /** In pixels of the picture as it was loaded. */
  readonly crop: Part | null;
  readonly flipHorizontal: boolean;
  readonly flipVertical: boolean;
  readonly grayScale: boolean;
}

/** The tools of every editor of pictures. They are also sent as text to one that runs in a frame, so they use nothing from outside. */
export function pictureTools() {
  const between = (least: number, value: number, most: number) => Math.max(least, Math.min(Math.round(value), most));
  const inRatio = ({ x, y }: Place, width: number, ratio: number) => {
    return { x, y, width: Math.max(1, Math.floor(width)), height: Math.max(1, Math.floor(width / ratio)) };
  };
  return {
    /** Width by height; "Original" leaves the selection free. */
    cropRatios: { Original: 0, '1:1': 1, '4:3': 4 / 3, '3:4': 3 / 4, '16:9': 16 / 9, '9:16': 9 / 16 },

    /** The handles for a picture, named by the points of the compass. */
    handlesOf: (ratio: number): string[] => (ratio ? ['se'] : ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w']),

    /** Free, a small square in the corner; with a ratio, as large as the picture allows. */
    firstSelection({ width, height }: Size, ratio: number) {
      if (!ratio) return { x: 0, y: 0, width: Math.min(100, width), height: Math.min(100, height) };
      return inRatio({ x: 0, y: 0 }, Math.min(width, height * ratio), ratio);
    },

    /** The selection after a handle was pulled, or without one the whole of it. It never leaves the picture. */
    pulled(from: Part, handle: string, pull: Place, picture: Size, ratio: number) {
      if (!handle) {
        const x = between(0, from.x + pull.x, picture.width - from.width);
        return { ...from, x, y: between(0, from.y + pull.y, picture.height - from.height) };
      }
      if (ratio) {
        const widest = Math.min(picture.width - from.x, (picture.height - from.y) * ratio);
        return inRatio(from, between(2, from.width + (pull.x + pull.y * ratio) / 2, widest), ratio);
      }
      let [left, top, right, bottom] = [from.x, from.y, from.x + from.width, from.y + from.height];
      if (handle.includes('w')) left = between(0, left + pull.x, right - 1);
      if (handle.includes('n')) top = between(0, top + pull.y, bottom - 1);
      if (handle.includes('e')) right = between(left + 1, right + pull.x, picture.width);
      if (handle.includes('s')) bottom = between(top + 1, bottom + pull.y, picture.height);
      return { x: left, y: top, width: right - left, height: bottom - top };
    },

    /** The part of the whole picture that a selection means, which lies on what shows: that may be turned over and cut already. */
    cropOf(selection: Part, { crop, flipHorizontal, flipVertical }: PictureEdits, shown: Size) {
      const x = (crop?.x ?? 0) + (flipHorizontal ? shown.width - selection.x - selection.width : selection.x);
      const y = (crop?.y ?? 0) + (flipVertical ? shown.height - selection.y - selection.height : selection.y);
      return { ...selection, x, y };
    },

    /** Draws the edited picture on a canvas, which takes its size. */
    drawEdited(context: CanvasRenderingContext2D, picture: HTMLImageElement, edits: PictureEdits): void {
      const { x, y, width, height } = edits.crop ?? { x: 0, y: 0, width: picture.naturalWidth, height: picture.naturalHeight };
      const [across, down] = [edits.flipHorizontal, edits.flipVertical];
      Object.assign(context.canvas, { width, height });
      context.save();
      context.setTransform(across ? -1 : 1, 0, 0, down ? -1 : 1, across ? width : 0, down ? height : 0);
      context.filter = edits.grayScale ? 'grayscale(1)' : 'none';
      context.drawImage(picture, x, y, width, height, 0, 0, width, height);
      context.restore();
    },
  };
}
