/** A prototype that is clicked through while it is recorded. */
export interface FilmOrder {
  /** The address of the prototype, below the service. */
  readonly url: string;
  readonly width: number;
  readonly height: number;
  /** The screen that it begins with; empty for the first. */
  readonly start: string;
  /** The clicks: each at a place, so many milliseconds after the one before. */
  readonly taps: readonly { readonly x: number; readonly y: number; readonly after: number }[];
  /** Pixels of the pictures for one of the page. */
  readonly scale: number;
}

export interface Film {
  /** JPEGs in base64, each with the second from which it shows. */
  readonly pictures: readonly { readonly at: number; readonly jpeg: string }[];
  readonly seconds: number;
  /** When it was pressed, in the order of the taps. */
  readonly pressed: readonly number[];
}

export interface FilmingOperations {
  /** Has a hidden window play a prototype. Rejects for any other page. */
  filmPrototype(order: FilmOrder): Promise<Film>;
}
