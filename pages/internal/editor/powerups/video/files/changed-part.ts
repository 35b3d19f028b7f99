export interface ChangedPart {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly data: Uint8ClampedArray<ArrayBuffer>;
}

/**
 * What a picture has other than the one before it: the box around that, in which the rest is transparent. Where nothing has changed, a
 * single pixel says so. Without one before it is the whole picture.
 */
export function changedPart(now: Uint32Array, before: Uint32Array | undefined, width: number): ChangedPart {
  let [left, top, right, bottom] = before ? [width, now.length, 0, 0] : [0, 0, width - 1, now.length / width - 1];
  for (let at = 0; before && at < now.length; at++) {
    if (now[at] === before[at]) continue;
    const x = at % width;
    left = Math.min(left, x);
    right = Math.max(right, x);
    bottom = Math.floor(at / width);
    top = Math.min(top, bottom);
  }
  if (left > right) [left, top, right, bottom] = [0, 0, 0, 0];
  const size = { width: right - left + 1, height: bottom - top + 1 };
  const part = new Uint32Array(size.width * size.height);
  for (let index = 0; index < part.length; index++) {
    const at = (top + Math.floor(index / size.width)) * width + left + (index % size.width);
    // The encoder takes the size from the first row, and so both its ends stay.
    part[index] = before && index >= size.width && now[at] === before[at] ? 0 : (now[at] as number);
  }
  return { left, top, ...size, data: new Uint8ClampedArray(part.buffer) };
}
