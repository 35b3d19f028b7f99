import { hvoEscapeXMLAttr } from '#common/utils/escaping.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { curveAlong } from '#common/utils/points.ts';

const namespace = 'http://www.w3.org/2000/svg';

/** A line of the pencil while it is drawn, in page units. */
export class PencilStroke {
  readonly element = document.createElementNS(namespace, 'svg');
  private readonly path = document.createElementNS(namespace, 'path');
  private readonly points: Point[] = [];
  private isStraight = false;

  constructor(
    readonly start: Point,
    private readonly color: string,
    private readonly width: number,
  ) {
    this.element.classList.add('editor-stroke');
    this.path.setAttribute('stroke', color);
    this.path.setAttribute('stroke-width', String(width));
    this.element.append(this.path);
    this.extend([start], false);
  }

  /** A straight one goes from the start to the last point. */
  extend(points: readonly Point[], isStraight: boolean): void {
    this.points.push(...points);
    this.isStraight = isStraight;
    this.path.setAttribute('d', this.pathData);
  }

  /** The stroke alone as an SVG, which stays sharp at any size, and its box. */
  toPicture(): { box: Box; dataUrl: string } {
    const edge = Math.ceil(this.width / 2) + 1;
    const range = (axis: keyof Point) => {
      const values = this.shown.map((point) => point[axis]);
      const first = Math.floor(Math.min(...values)) - edge;
      return [first, Math.ceil(Math.max(...values)) + edge - first] as const;
    };
    const [[x, width], [y, height]] = [range('x'), range('y')];
    const frame = `width="${width}" height="${height}" viewBox="${x} ${y} ${width} ${height}" preserveAspectRatio="none"`;
    const pen = `fill="none" stroke="${hvoEscapeXMLAttr(this.color)}" stroke-width="${this.width}" stroke-linecap="round" stroke-linejoin="round"`;
    const picture = `<svg xmlns="${namespace}" ${frame}><path d="${this.pathData}" ${pen}/></svg>`;
    return { box: { x, y, width, height }, dataUrl: `data:image/svg+xml;base64,${btoa(picture)}` };
  }

  /** A single point is a dot. */
  private get shown(): readonly Point[] {
    return this.isStraight || this.points.length === 1 ? [this.start, this.points.at(-1) as Point] : this.points;
  }

  private get pathData(): string {
    return curveAlong(this.shown);
  }
}
