import type { Point } from '#common/utils/geometry.ts';

/** A point of a selected component that the pointer can pull, such as a bend of a path. It lies in page units. */
export interface Handle extends Readonly<Point> {
  /** A `middle` lies between two points and is drawn smaller. */
  readonly look: 'point' | 'middle';
  readonly label: string;
  readonly cursor?: string;
  /** Changes the component, always from how it was at the press. Within `reach` other places may attract the handle. */
  pull(to: Point, reach: number): void;
  /** What a press without a movement changes, and what two of them do. */
  click?(): void;
  doubleClick?(): void;
}
