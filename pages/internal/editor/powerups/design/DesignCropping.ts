import { svg } from 'lit';
import { addressNow, loadPicture, shownAddress } from '#common/media/picture-address.ts';
import type { Point } from '#common/utils/geometry.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { slider } from '#common/widgets/fields/slider.ts';
import { clamp } from '#contract/clamp.ts';
import {
  type Crop,
  type DesignDocument,
  type DesignElement,
  type designChanges,
  type ElementOf,
  imageRect,
} from '#contract/powerups/design.ts';
import { holdsPoint, middleOf, turned } from '#stage/boxes.ts';
import type { Gesture } from '#stage/run-gesture.ts';
import type { Press, SceneMode } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';
import { cursorOf, directionOf, type Side } from '#stage/sides.ts';

type Picture = ElementOf<'image'>;

const mostZoom = 10;

/** Moves a picture within its box and cuts it at its sides, and shows meanwhile what the box leaves out. */
export class DesignCropping implements SceneMode {
  private natural: Pick<Picture, 'nw' | 'nh'> = {};

  constructor(
    private readonly stage: Stage<DesignDocument>,
    private readonly id: string,
    private readonly find: () => DesignElement | undefined,
  ) {
    void this.measure();
  }

  press(_event: PointerEvent, at: Point): Press | undefined {
    const { picture } = this;
    if (!picture || !holdsPoint(boxOf(picture), at)) return undefined;
    return { start: () => this.follow('grabbing', at, slideCrop) };
  }

  pull(side: Side, at: Point): Gesture | undefined {
    const { picture } = this;
    const isMeasured = picture && imageRect(picture);
    return isMeasured && this.follow(cursorOf(side, picture.rot ?? 0), at, (stored, pull) => pullCropSide(stored, side, pull));
  }

  /** Others may move the picture meanwhile, so each step begins with what is stored. */
  private follow(cursor: string, at: Point, cropAfter: (stored: Picture, pull: Point) => Crop): Gesture {
    const { stage, id } = this;
    const held = stage.hold([id]);
    return {
      cursor,
      move: (step) => {
        const to = stage.view.toDrawing(step);
        const pull = { x: to.x - at.x, y: to.y - at.y };
        const crop = () => {
          const stored = this.measured(stage.scene.recordOf(stage.work.document, id) as DesignElement | undefined);
          return stored && cropAfter(stored, pull);
        };
        held.show<typeof designChanges, 'crop'>('crop', () => [{ id, ...crop() }]);
        stage.redraw();
      },
      end: () => stage.letGo(true),
      cancel: () => stage.letGo(false),
    };
  }

  marks() {
    const { picture } = this;
    const rect = picture && imageRect(picture);
    if (!picture || !rect) return svg``;
    const { x, y } = middleOf(boxOf(picture));
    const turn = `rotate(${picture.rot ?? 0} ${x} ${y})`;
    const mirror = `translate(${picture.flipX ? 2 * x : 0} ${picture.flipY ? 2 * y : 0}) scale(${picture.flipX ? -1 : 1} ${picture.flipY ? -1 : 1})`;
    return svg`<g transform=${`${turn} ${mirror}`}>
      <image class="design-left-out" href=${shownAddress(picture.src ?? '')} x=${rect.x} y=${rect.y} width=${rect.w} height=${rect.h} preserveAspectRatio="none" />
    </g><rect class="design-pulled" transform=${turn} x=${picture.x} y=${picture.y} width=${picture.w} height=${picture.h} />`;
  }

  tools(): unknown {
    const { stage, id, picture } = this;
    const crop = (zoom: number): [{ id: string } & Crop] => [{ id, ...this.natural, zoom }];
    return [
      slider(
        'Zoom',
        {
          value: picture?.zoom ?? 1,
          preview: (value) => (stage.held ?? stage.hold([id])).show<typeof designChanges, 'crop'>('crop', () => crop(value)),
          write: (value) => {
            stage.letGo(false);
            stage.change<typeof designChanges, 'crop'>('crop', ...crop(value));
          },
        },
        { min: 1, max: mostZoom, step: 0.1 },
      ),
      toolButton('Done', 'check', () => stage.endMode()),
    ];
  }

  /** As it shows, also during a gesture. */
  private get picture(): Picture | undefined {
    return this.measured(this.find());
  }

  private measured(element: DesignElement | undefined): Picture | undefined {
    return element?.type === 'image' ? { ...element, ...this.natural } : undefined;
  }

  /** What was stored without the size of the picture is moved by it all the same. One that does not load stands still. */
  private async measure(): Promise<void> {
    const { picture } = this;
    if (!picture?.src || (picture.nw && picture.nh)) return;
    const image = await loadPicture(addressNow(picture.src)).catch(() => undefined);
    if (image) this.natural = { nw: image.naturalWidth || 1, nh: image.naturalHeight || 1 };
    this.stage.redraw();
  }
}

/** The part that shows after the picture was pulled by so much of the page. It goes on to cover its box, whichever way that is turned or mirrored. */
export function slideCrop(picture: Picture, pull: Point): Crop {
  const { w, h, rot = 0, flipX, flipY, ox = 0.5, oy = 0.5 } = picture;
  const rect = imageRect(picture);
  if (!rect) return cropOf(picture);
  const own = turned(pull, -rot);
  const share = (place: number, room: number, way: number) => (room < -0.5 ? clamp(place + way / room, 0, 1) : place);
  return { ...cropOf(picture), ox: share(ox, w - rect.w, flipX ? -own.x : own.x), oy: share(oy, h - rect.h, flipY ? -own.y : own.y) };
}

/** The box after one of its sides was pulled by so much of the page. The picture behind it stays where it is, and fills it. */
export function pullCropSide(picture: Picture, side: Side, pull: Point): Crop {
  const { x, y, w, h, rot = 0, flipX = false, flipY = false } = picture;
  const rect = imageRect(picture);
  if (!rect) return cropOf(picture);
  const { across, down } = directionOf(side);
  const own = turned(pull, -rot);
  const wide = cutLength(x, w, rect.x, rect.w, flipX, across, own.x);
  const high = cutLength(y, h, rect.y, rect.h, flipY, down, own.y);
  const middle = turned({ x: wide.shift, y: high.shift }, rot);
  const [nextWidth, nextHeight] = [wide.length, high.length];
  return {
    ...cropOf(picture),
    x: x + w / 2 + middle.x - nextWidth / 2,
    y: y + h / 2 + middle.y - nextHeight / 2,
    w: nextWidth,
    h: nextHeight,
    zoom: 1 / Math.max(nextWidth / rect.w, nextHeight / rect.h),
    ox: wide.share,
    oy: high.share,
  };
}

/** One direction of a cut: how long the box is then, how far its middle moves, and the share of what is left out that lies before it. */
function cutLength(place: number, length: number, from: number, whole: number, isMirrored: boolean, way: number, pull: number) {
  const before = isMirrored ? from + whole - place - length : place - from;
  const after = whole - length - before;
  const least = Math.min(length, Math.max(1, whole / mostZoom));
  const grown = way === 0 ? 0 : clamp(way * pull, least - length, way > 0 ? after : before);
  const leftOut = whole - length - grown;
  const share = leftOut > 0.5 ? clamp((before - (way < 0 ? grown : 0)) / leftOut, 0, 1) : 0.5;
  return { length: length + grown, shift: (way * grown) / 2, share: isMirrored ? 1 - share : share };
}

const cropOf = ({ nw, nh, zoom, ox, oy }: Picture): Crop => ({ nw, nh, zoom, ox, oy });

const boxOf = ({ x, y, w, h, rot = 0 }: Picture) => ({ x, y, width: w, height: h, angle: rot });
