import type { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import type { Point } from '#common/utils/geometry.ts';
import { guidGenerator } from '#common/utils/ids.ts';

/** A comment that is being written: a new one at a place, a reply to another, or the new text of one. */
export class CommentDraft {
  /** A second try after a failure posts under the same id, so that nothing is posted twice. */
  readonly id: string;
  message = '';
  arrow: Point | undefined;
  /** A file that will be uploaded. */
  file: File | undefined;
  /** What an edited comment has already. */
  attached: string | null = null;
  isPosting = false;

  constructor(
    readonly kind: 'new' | 'reply' | 'edit',
    readonly pageid: string,
    public place: Point | undefined,
    /** What is answered or edited. */
    readonly comment?: QZ_Feedback,
  ) {
    const edited = kind === 'edit' ? comment : undefined;
    this.id = edited?.id ?? guidGenerator();
    if (edited) {
      this.message = edited.message ?? '';
      this.arrow = readPlace(edited.arrow);
      this.attached = edited.attached;
    }
  }

  /** The first comment of the thread that it belongs to. */
  get thread(): string | null {
    return this.comment ? threadOf(this.comment) : null;
  }
}

export const threadOf = ({ id, reply }: QZ_Feedback): string => reply || (id as string);

/** `pos` names the corner of a marker's box, which lies so far left of and above the place that is meant. */
export const markerOffset = 20;

export function readPlace(text: string | null | undefined, offset = 0): Point | undefined {
  const [x = Number.NaN, y = Number.NaN] = text?.split(',').map(Number.parseFloat) ?? [];
  return Number.isFinite(x + y) ? { x: x + offset, y: y + offset } : undefined;
}

export const writePlace = (place: Point | undefined, offset = 0): string | null =>
  place ? `${Math.round(place.x - offset)},${Math.round(place.y - offset)}` : null;
