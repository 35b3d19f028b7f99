/*
 * Turns a path's points and look into an SVG with the line, its two heads and a grip, followed by
 * one HTML element for each label. The heads are placed first, because the line runs just from
 * neck to neck, while the grip and the labels follow the whole course from end to end. Stored head
 * keys are mapped to drawable heads on the way, and the labels hang on the course by their
 * percentage.
 */
import './paths.css';
import { html, noChange, nothing, svg } from 'lit';
import { guard } from 'lit/directives/guard.js';
import type { Point } from '#common/utils/geometry.ts';
import { distance, towards } from '#common/utils/points.ts';
import { handDrawn, seedOf } from '../base/hand-drawn.ts';
import { type DrawnHead, drawHead, type HeadName, heads, placeHead } from '../base/heads.ts';
import { border, corners, font, inlineStyle } from '../base/properties.ts';
import { dashesOf, drawingLook, pathGrip } from '../base/stroke.ts';
import { isToned } from '../base/toned.ts';
import { aroundLabels, type PathLabel } from './labels.ts';
import type { Path } from './Path.ts';

/** The line, its heads and its labels, from the corner of the path's box. One that is drawn from `heldAt` is not to be pointed at. */
export function drawPath(path: Path, heldAt?: Point): unknown {
  const { arrowThickness: width, labelCollectionJSON: labels } = path;
  const { x, y } = heldAt ?? path;
  const points = path.points.map((point) => ({ x: point.x - x, y: point.y - y }));
  const head = (key: string, [end, from]: Point[]) => {
    const [tip, before] = [end as Point, from as Point];
    // Half the distance caps the gap, so the tip stays on its piece: with an `endGap` of 10 and a
    // piece 12 long it moves 6.
    return placeHead(headOf(key), towards(tip, before, Math.min(path.endGap, distance(tip, before) / 2)), before, width);
  };
  // `slice` copies the last two points, so `reverse` leaves the order of `points` alone, which the
  // line still needs.
  const ends = [head(path.arrowHeadStart, points), head(path.arrowHeadEnd, points.slice(-2).reverse())] as const;
  const whole = heldAt && labels.length === 0 ? '' : path.pathData(points);
  const line = path.pathData([ends[0].neck, ...points.slice(1, -1), ends[1].neck]);
  const sketch = (data: string) => (path.sketchy && data ? handDrawn(path, data, path.seed || seedOf(path.cid)) : data);

  const pen = { color: path.arrowColor, width, style: path.arrowStyle };
  const dashes = dashesOf(pen);
  // Each element that changes costs its share of a frame, so an open head on a plain line is part of that line.
  const isPlain = dashes.length === 0 && !path.sketchy;
  // Dashes would break up an open head, and `joined` is added after the line was sketched, so in
  // both cases such a head gets an element of its own.
  const isApart = ({ path, isFilled }: DrawnHead) => path !== '' && (isFilled || !isPlain);
  const joined = ends.map((end) => (isApart(end) ? '' : end.path)).join('');
  const isCut = path.labelTransparent && labels.length > 0;
  const clipPath = isCut ? aroundLabels(path.labelBoxes(whole)) : undefined;
  const { shadowType, arrowOpacity: opacity, arrowAnimDirection: direction } = path;
  // While its shapes are dragged only its course changes.
  const style = guard([...Object.values(pen), shadowType, opacity, direction, clipPath], () =>
    inlineStyle(drawingLook(path, pen), {
      opacity,
      clipPath,
      '--dashes': `${dashes.reduce((sum, length) => sum + length, 0)}px`,
      '--direction': direction === 'reverse' ? 'reverse' : 'normal',
    }),
  );
  // While held, `noChange` leaves the grip as it was last rendered, which is why `whole` may be
  // empty when there are no labels either.
  return html`<svg width="1" height="1" ?data-toned=${isToned({ fontColor: pen.color })} data-animation=${path.arrowAnim} style=${style}>
      <path class="qzNodeConnectorPath" d=${sketch(line) + joined} stroke-dasharray=${dashes.join(' ') || nothing} />
      ${ends.filter(isApart).map((end) => drawHead({ ...end, path: end.isFilled ? end.path : sketch(end.path) }))}
      ${path.arrowAnim === 'dot-anim' ? svg`<circle r=${width + 1} fill="currentColor" style=${inlineStyle({ offsetPath: `path("${line}")` })} />` : ''}
      ${heldAt ? noChange : pathGrip(whole, pen)}
    </svg>
    ${labels.map((label) => drawLabel(path, whole, label))}`;
}

/** The head that a stored key names. One of another version is drawn as an arrow. */
export function headOf(key: string): HeadName {
  // Without its side, "arrowLeft" gives "arrow". An empty key, or an unknown one that begins with
  // "no", gives no head.
  const name = key.replace(/(Left|Right)$/, '');
  return Object.hasOwn(heads, name) ? (name as HeadName) : /^no|^$/.test(name) ? 'noArrow' : 'arrow';
}

/**
 * The text is set as `textContent`, so markup in it shows as plain characters.
 */
export function drawLabel(path: Path, pathData: string, { cid, text, percent }: PathLabel): unknown {
  const style = inlineStyle(font.css(path), border.css(path), corners.css(path), {
    background: path.labelTransparent ? 'transparent' : path.labelBackground,
    offsetPath: `path("${pathData}")`,
    offsetDistance: `${percent}%`,
  });
  return html`<div class="qzConnectorPathLabel" dir="auto" data-cid=${cid} style=${style} .textContent=${text}></div>`;
}
