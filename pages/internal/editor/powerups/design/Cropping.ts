/*
 * Lets the user pull and zoom a picture behind its box while this mode is open on the stage. A
 * press inside the box starts a gesture that shows each step through a hold on the element, and
 * `pulled` turns the distance into a new part of the picture. This needs the natural size, so
 * `measure` loads it where it is not stored, and the `picture` getter lays it over the element.
 */
import { svg } from 'lit';
import { addressNow, loadPicture, shownAddress } from '#common/media/picture-address.ts';
import type { Point } from '#common/utils/geometry.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { slider } from '#common/widgets/fields/slider.ts';
import { clamp } from '#contract/clamp.ts';
import { type Crop, type changes, type DesignDocument, type DesignElement, type ElementOf, imageRect } from '#contract/powerups/design.ts';
import { isWithin, middleOf, turned } from '#stage/boxes.ts';
import type { Gesture } from '#stage/run-gesture.ts';
import type { Mode, Press } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';

type Picture = ElementOf<'image'>;

/** Moves a picture within its box, and shows meanwhile what the box leaves out. */
export class Cropping implements Mode {
  /**
   * Empty until `measure` has an answer; spread over an element it then changes nothing.
   */
  private natural: Pick<Picture, 'nw' | 'nh'> = {};

  constructor(
    private readonly stage: Stage<DesignDocument>,
    private readonly id: string,
    private readonly find: () => DesignElement | undefined,
  ) {
    void this.measure();
  }

  press(_event: PointerEvent, at: Point): Press | undefined {
    const { picture, stage } = this;
    if (!picture || !isWithin(boxOf(picture), at)) return undefined;
    const start = (): Gesture => {
      // Held only once the gesture starts, so a mere press leaves the element alone.
      const held = stage.hold([this.id]);
      return {
        cursor: 'grabbing',
        move: (step) => {
          const to = stage.view.toDrawing(step);
          // The box is taken as it is now, the crop as it was at the press. The pull counts from
          // the press, so adding it to a crop already moved would count it twice: pulls of 10 and
          // then 20 with 100 to spare give 0.4 and 0.3, not 0.4 and 0.2.
          const present = this.picture ?? picture;
          held.show<typeof changes, 'crop'>('crop', () => [
            { id: this.id, ...pulled({ ...present, ...cropOf(picture) }, { x: to.x - at.x, y: to.y - at.y }) },
          ]);
          stage.redraw();
        },
        end: () => stage.letGo(true),
        cancel: () => stage.letGo(false),
      };
    };
    return { start };
  }

  marks() {
    const { picture } = this;
    const rect = picture && imageRect(picture);
    if (!picture || !rect) return svg``;
    const { x, y } = middleOf(boxOf(picture));
    const turn = `rotate(${picture.rot ?? 0} ${x} ${y})`;
    // Mirrors about the middle: with the middle at 50, a point at 20 goes to 100 - 20 = 80. It
    // stands after the turn in the list, so it is applied first. The outline needs only the turn,
    // as mirroring leaves it the same.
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
          // The slider calls this again and again, so a hold that is already there is used
          // further.
          preview: (value) => (stage.held ?? stage.hold([id])).show<typeof changes, 'crop'>('crop', () => crop(value)),
          write: (value) => {
            // Ends the hold of the preview first, so that the change is made without it.
            stage.letGo(false);
            stage.change<typeof changes, 'crop'>('crop', ...crop(value));
          },
        },
        { min: 1, max: 10, step: 0.1 },
      ),
      toolButton('Done', 'check', () => stage.endMode()),
    ];
  }

  /**
   * Looked up anew each time, as the element may change or vanish while the mode is open.
   */
  private get picture(): Picture | undefined {
    const element = this.find();
    return element?.type === 'image' ? { ...element, ...this.natural } : undefined;
  }

  /** What was stored without the size of the picture is moved by it all the same. One that does not load stands still. */
  private async measure(): Promise<void> {
    const { picture } = this;
    if (!picture?.src || (picture.nw && picture.nh)) return;
    const image = await loadPicture(addressNow(picture.src)).catch(() => undefined);
    // Some pictures load with a natural size of 0, as an SVG without measures can. With 1 the
    // proportions stay finite.
    if (image) this.natural = { nw: image.naturalWidth || 1, nh: image.naturalHeight || 1 };
    this.stage.redraw();
  }
}

/** The part that shows after the picture was pulled by so much of the page. It goes on to cover its box, whichever way that is turned or mirrored. */
export function pulled(picture: Picture, pull: Point): Crop {
  const { w, h, rot = 0, flipX, flipY, ox = 0.5, oy = 0.5 } = picture;
  const rect = imageRect(picture);
  if (!rect) return cropOf(picture);
  // The pull comes in directions of the page. Turned back by the angle of the box, it runs along
  // the sides of the box.
  const own = turned(pull, -rot);
  // `room` is the box less the picture, negative where the picture is larger. With a box of 100
  // and a picture of 200, a pull of 10 to the right gives 0.5 + 10 / -100 = 0.4. With less than
  // half a unit to spare the place stays, which also avoids dividing by 0.
  const share = (place: number, room: number, way: number) => (room < -0.5 ? clamp(place + way / room, 0, 1) : place);
  return { ...cropOf(picture), ox: share(ox, w - rect.w, flipX ? -own.x : own.x), oy: share(oy, h - rect.h, flipY ? -own.y : own.y) };
}

const cropOf = ({ nw, nh, zoom, ox, oy }: Picture): Crop => ({ nw, nh, zoom, ox, oy });

const boxOf = ({ x, y, w, h, rot = 0 }: Picture) => ({ x, y, width: w, height: h, angle: rot });
