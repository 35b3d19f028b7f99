import { addressNow, lastingAddress, loadPicture } from '#common/media/picture-address.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { type DesignElement, type DesignPicture, pageOf } from '#contract/powerups/design.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { holdsPoint, middleOf } from '#stage/boxes.ts';
import type { Design } from './Design.ts';
import { freePoint } from './free-point.ts';
import { isSeeThrough } from './themes/reading.ts';

type Source = Pick<QZ_Image, 'id' | 'width' | 'height'>;

/** How pictures come into a design: dropped, pasted, or picked from the library. */
export class DesignPictures {
  constructor(private readonly design: Design) {}

  /** Adds a picture about a point of the drawing, at a free place, or in the middle. An empty slot under the point takes it. */
  async add(image: Source, at?: Point | 'free', fit = 0.5): Promise<void> {
    const { design } = this;
    const pageId = design.page?.id;
    const picture = await pictureOf(image);
    // The user may have turned to another page while it was loaded.
    if (!picture || !design.onPage || pageId !== design.page?.id) return;
    const slot = at && at !== 'free' && this.slotAt(at);
    let id = slot ? slot.id : undefined;
    QZ_ChangeManager.edit([design], () => {
      design.ensurePage();
      if (slot) design.change('setPicture', { ids: [slot.id], ...picture });
      else id = design.change('addImage', { ...picture, at: at === 'free' ? this.freePoint(picture, fit) : at, fit });
    });
    if (id) design.select([id]);
  }

  private freePoint({ nw, nh }: DesignPicture, fit: number): Point | undefined {
    const { page, partInSight } = this.design;
    if (!page) return undefined;
    const share = Math.min((page.w * fit) / nw, (page.h * fit) / nh);
    const [width, height] = [nw * share, nh * share];
    const { x, y } = middleOf(partInSight ?? { x: 0, y: 0, width: page.w, height: page.h });
    return freePoint(page, { x: x - width / 2, y: y - height / 2, width, height }, partInSight);
  }

  /** Asks for a picture: for these ones, or for a new one. */
  async pick(ids?: readonly string[]): Promise<void> {
    const image = await this.ask();
    if (image && !ids) await this.add(image);
    const picture = image && ids && (await pictureOf(image));
    if (picture) this.design.change('setPicture', { ids, ...picture });
  }

  async pickBackground(): Promise<void> {
    const image = await this.ask();
    if (image) this.design.change('setBackground', { bgImg: { src: lastingAddress(image.id), op: 1 } });
  }

  /** Files of the clipboard join the library first. */
  async paste(files: readonly File[]): Promise<void> {
    const library = await this.design.editor.use('imageController');
    for (const stored of library?.addFiles(files, ['image']) ?? []) {
      const file = await stored;
      if (file) await this.add(file.image);
    }
  }

  private async ask(): Promise<QZ_Image | undefined> {
    return (await this.design.editor.use('imageController'))?.pick('Choose a picture');
  }

  /** An empty place for a picture. */
  slotAt(at: Point): DesignElement | undefined {
    const { document } = this.design;
    const isUnder = ({ x, y, w, h, rot = 0 }: DesignElement) => holdsPoint({ x, y, width: w, height: h, angle: rot }, at);
    // A shade over a picture does not keep one out.
    const under = (document && pageOf(document))?.els.findLast((each) => !each.hidden && isUnder(each) && !isSeeThrough(each));
    return under?.type === 'image' && !under.src && !under.lock ? under : undefined;
  }
}

/** A picture with its natural size. The library knows none for vector files. */
async function pictureOf({ id, width, height }: Source): Promise<DesignPicture | undefined> {
  const src = lastingAddress(id);
  if (width > 0 && height > 0) return { src, nw: width, nh: height };
  try {
    const { naturalWidth, naturalHeight } = await loadPicture(addressNow(src));
    return { src, nw: naturalWidth || 400, nh: naturalHeight || 300 };
  } catch {
    display_ActionIndicator('This picture cannot be used');
    return undefined;
  }
}
