/** One picture of a pack; its file is made when it is asked for. */
export interface StockPicture {
  /** The file name without its ending. */
  readonly name: string;
  readonly label?: string;
  readonly category?: string;
  readonly tags?: string;
  draw(): string | Promise<string>;
}

export const svg = (width: number, height: number, content: string, attributes = ''): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" ${attributes}>${content}</svg>`;
