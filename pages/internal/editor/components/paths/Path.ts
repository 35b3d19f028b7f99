import { fontFamilyOf } from '#common/fonts/local-fonts.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { boxThrough, curveAlong, linesThrough, roundedThrough } from '#common/utils/points.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { uprightBox } from '../../model/box-around.ts';
import type { HeadName } from '../base/heads.ts';
import { border, corners, font, QZ_Component, shadow, withProperties } from '../base/kind.ts';
import { drawPath } from './draw-path.ts';
import { labelBoxes, nearestPercent, type PathLabel, readLabels, storedRecords } from './labels.ts';

export const lineLook = {
  arrowColor: '#333333',
  arrowThickness: 2,
  arrowOpacity: 1,
  arrowStyle: 'solid' as 'solid' | 'dashed' | 'dotted' | 'dashdot',
  arrowAnim: 'none' as 'none' | 'pathtracing-anim' | 'dot-anim' | 'pulse-anim',
  arrowAnimDirection: 'forward' as 'forward' | 'reverse',
  arrowHeadStart: 'noArrowLeft' as `${HeadName}Left`,
  arrowHeadEnd: 'arrowRight' as `${HeadName}Right`,
  arrowType: 'stepcurve' as 'line' | 'stepcurve' | 'curve',
  arrowRadius: 10,
  sketchy: false,
  /** The seed of the hand-drawn look; 0 for none yet. */
  seed: 0,
  labelTransparent: false,
  labelBackground: '#FFFFFF',
};

const course = {
  ecoordinates: { startX: 0, startY: 0, endX: 200, endY: 80 },
  /** JSON: the points on the page, from start to end. */
  wayPoints: '[]',
  connectorMinXpos: 0,
  connectorMinYpos: 0,
  connectorMaxXpos: 0,
  connectorMaxYpos: 0,
};

const labelling = {
  /** JSON: the labels, the oldest first. */
  labelCollection: '[]',
  /** What a new label starts with. */
  text: 'Label',
};

/** A line through way points, with heads and labels. Its font and border are those of the labels. */
export abstract class Path extends withProperties(
  QZ_Component,
  shadow(),
  lineLook,
  course,
  labelling,
  font(),
  border({ borderType: 'none' }),
  corners({ borderRadius: 4 }),
) {
  override readonly POINTSELECT = true;
  override readonly LINE_PATH = true;
  override readonly mergedTexts = ['labelCollection'];
  override readonly hiddenControls: readonly string[] = ['text'];
  private span: { readonly points: readonly Point[]; readonly box: Box } | undefined;
  private parsed = { json: '[]', points: [] as Point[] };

  /** The points of the path as it is drawn, at least two. */
  abstract get points(): readonly Point[];

  /** How far its heads keep from its end points. */
  get endGap(): number {
    return 0;
  }

  override draw(): unknown {
    return drawPath(this);
  }

  /** The stored way points. */
  get wayPointsJSON(): readonly Point[] {
    if (this.parsed.json === this.wayPoints) return this.parsed.points;
    const points = storedRecords(this.wayPoints).map(({ x, y }) => ({ x: Number(x), y: Number(y) }));
    this.parsed = { json: this.wayPoints, points: points.filter(({ x, y }) => Number.isFinite(x + y)) };
    return this.parsed.points;
  }

  setPoints(points: readonly Point[]): void {
    Object.assign(this, stored(points));
  }

  override movePoints(move: (point: Point) => Point): void {
    this.setPoints(this.points.map(move));
  }

  override derived(points = this.points): object {
    const { x, y, width, height } = boxThrough(points);
    return { ...stored(points), connectorMinXpos: x, connectorMinYpos: y, connectorMaxXpos: x + width, connectorMaxYpos: y + height };
  }

  /** The path data of a line through these points, in its type. */
  pathData(points: readonly Point[]): string {
    if (this.arrowType === 'curve') return curveAlong(points);
    return this.arrowType === 'stepcurve' ? roundedThrough(points, this.arrowRadius) : linesThrough(points);
  }

  get labelCollectionJSON(): PathLabel[] {
    return this.labelCollection === '[]' ? [] : readLabels(this.labelCollection, this.eid);
  }

  /** What the labels cover, where the line has this path data. */
  labelBoxes(pathData = this.pathData(this.points)): Box[] {
    const { labelCollectionJSON: labels, fontWeight, fontSize } = this;
    return labels.length > 0 ? labelBoxes(pathData, labels, `${fontWeight} ${fontSize}px "${fontFamilyOf(this)}"`, fontSize) : [];
  }

  /** Adds a label or replaces the one with its `cid`. One without a text is taken away. */
  setLabel(label: PathLabel): void {
    const labels = this.labelCollectionJSON;
    const index = labels.findIndex(({ cid }) => cid === label.cid);
    this.labelCollection = JSON.stringify(labels.toSpliced(index < 0 ? labels.length : index, 1, ...(label.text ? [label] : [])));
  }

  /** The position along the line that is nearest to a point of the page, in per cent. */
  getClickedPercent(point: Point): number {
    return nearestPercent(this.pathData(this.points), point);
  }

  override openEditor(editor: EditorController): void {
    void editor.use('connectionController').then((controller) => controller?.openLabel(this));
  }

  /** Computed each time, as the line moves with what it is joined to. */
  override get outerBox(): Box {
    return uprightBox(this);
  }

  protected override spanOf(): Box {
    const { points } = this;
    if (this.span?.points !== points) this.span = { points, box: boxThrough(points) };
    return this.span.box;
  }
}

function stored(points: readonly Point[]) {
  const [start, end] = [points[0] as Point, points.at(-1) as Point];
  return { ecoordinates: { startX: start.x, startY: start.y, endX: end.x, endY: end.y }, wayPoints: JSON.stringify(points) };
}

/** The nearest of some places, if one is within reach. */
export function attracted(value: number, places: readonly (number | undefined)[], reach: number): number {
  const near = places.filter((place) => place !== undefined).sort((one, other) => Math.abs(one - value) - Math.abs(other - value));
  return near[0] !== undefined && Math.abs(near[0] - value) <= reach ? near[0] : value;
}
