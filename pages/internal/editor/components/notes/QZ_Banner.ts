/*
 * Builds the outline of a strip from three points at each end and draws the label in the middle of
 * it. The type picks a notch for each end, the notch gives the points, and these are joined into
 * one closed path that is rounded by the border radius.
 */
import type { Point } from '#common/utils/geometry.ts';
import { roundedThrough } from '#common/utils/points.ts';
import {
  border,
  corners,
  dropDown,
  fill,
  font,
  middle,
  outline,
  PropertiesPanel,
  QZ_Component,
  shadow,
  withProperties,
} from '../base/kind.ts';

const forms = { ribbon: 'Ribbon', flag: 'Flag', arrow: 'Arrow', chevron: 'Chevron', tag: 'Tag' };
/** How far the middle of the left and of the right end is drawn in, or with -1 its corners. */
const notches = { ribbon: [1, 1], flag: [0, 1], arrow: [0, -1], chevron: [1, -1], tag: [-1, 0] };

const paint = [fill(), shadow(), { ...border(), ...corners({ borderRadius: 0 }) }] as const;
const own = { bannerLabel: 'Banner', esize: { width: 200, height: 48 } };

/** A strip with notched or pointed ends, and a label. */
export class QZ_Banner extends withProperties(
  QZ_Component,
  ...paint,
  { bannerType: 'ribbon' as keyof typeof forms },
  font({ fontSize: 16 }),
  own,
) {
  override readonly plainText = 'bannerLabel';

  /**
   * Reads and writes the label under a second name, so both hold the same value.
   */
  get text(): string {
    return this.bannerLabel;
  }

  set text(text: string) {
    this.bannerLabel = text;
  }

  override draw() {
    const { width, height } = this;
    // A banner of 200 by 48 has ends 16 deep; the quarter of the width takes over when it is
    // narrow.
    const depth = Math.min(height / 3, width / 4);
    // A type that is not in the table is drawn as a ribbon.
    const [left = 0, right = 0] = notches[this.bannerType] ?? notches.ribbon;
    // With a depth of 16, notch 1 gives x values of 0, 16, 0 and notch -1 gives 16, 0, 16.
    const end = (notch: number): Point[] =>
      [0, 0.5, 1].map((share) => ({ x: Math.max(0, share === 0.5 ? notch : -notch) * depth, y: share * height }));
    // The left end runs upwards and the mirrored right end downwards, so the path goes round
    // without crossing itself.
    const points = [...end(left).toReversed(), ...end(right).map(({ x, y }) => ({ x: width - x, y }))];
    const place = { ...middle(this), padding: `0 ${depth}px`, textAlign: 'center', whiteSpace: 'pre-wrap' };
    return outline(this, roundedThrough(points, this.borderRadius, 'closed'), place);
  }
}

export class QZ_BannerSettings extends PropertiesPanel<QZ_Banner> {
  override controls() {
    return [dropDown('Banner type', this.property('bannerType'), forms, { width: 'wide' })];
  }
}
