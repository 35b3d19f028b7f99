export interface Dimensions {
  readonly width: number;
  readonly height: number;
}

/** The largest size of the same proportions that has room, enlarged by `most` at most. */
export function fitInto({ width, height }: Dimensions, room: Dimensions, most = 1): Dimensions & { readonly scale: number } {
  const scale = Math.min(most, room.width / width, room.height / height);
  return { width: width * scale, height: height * scale, scale };
}

/** Control characters make the XML of an office file unreadable. */
export const printable = (text: string): string => text.replace(/\p{Cc}/gu, ' ');
