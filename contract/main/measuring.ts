export interface MeasuringOperations {
  /** Shows HTML of this width in a hidden window, where its scripts do not run. Answers the JSON text of its `PaintObject`s. */
  htmlToPaintObjectsJson(html: string, width?: number): Promise<string>;
}
