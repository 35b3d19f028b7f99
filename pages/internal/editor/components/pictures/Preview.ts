import { crossOriginOf, loadPicture, middleAddress, thumbnailAddress } from '#common/media/picture-address.ts';
import { areOverlapping } from '#common/utils/geometry.ts';
import { longestMiddle, middleSide, thumbnailSide } from '#contract/records/ImageRecord.ts';
import { uprightBox } from '../../model/box-around.ts';
import type { QZ_ImageComp } from './QZ_ImageComp.ts';

/** What has no longer side than this shows whole: that costs little, and its letters may be read at half their size. */
const smallPicture = 2.5 * thumbnailSide;

/** Among more components than this, photos on paper and in files have only so many pixels for each unit of the page as printers show. */
const crowd = 50;
const printed = 3;

/**
 * The thumbnail or the middle size in place of a large picture, as long as that has all the pixels that show, or lies beside the view:
 * no machine draws hundreds of whole photos at once.
 */
export class Preview {
  /** Empty while the whole picture shows. */
  address = '';
  private readonly missing: string[] = [];
  private coming = '';
  private sample: HTMLImageElement | null = null;
  /** Tells whether it is in view, while the middle size has too few pixels for it. */
  private watch: IntersectionObserver | null = null;
  private isInView = false;

  constructor(private readonly image: QZ_ImageComp) {}

  /** The address of the thumbnail of a large picture; empty for one without. */
  private get thumbnail(): string {
    return this.smaller(smallPicture, thumbnailAddress);
  }

  private get middle(): string {
    return this.smaller(longestMiddle, middleAddress);
  }

  private smaller(longest: number, addressOf: (id: string) => string): string {
    const { imageID, isSVG, naturalSize } = this.image;
    const address = isSVG || Math.max(naturalSize.width, naturalSize.height) <= longest ? '' : addressOf(imageID);
    return this.missing.includes(address) ? '' : address;
  }

  /** The pixels of the screen along the longer side. */
  private get pixels(): number {
    const { width, height } = this.image.shown;
    return Math.max(width, height) * (qz_main.editorController?.SCALE ?? 1) * devicePixelRatio;
  }

  /** A page that is drawn for a file, on paper or for the AI has no part in sight. Hundreds of whole photos would make it too large. */
  private get wanted(): string {
    const { pixels, image } = this;
    if (image.isWorkedOn) return '';
    if (!image.onPage?.drawnArea) {
      const isCrowded = (image.onPage?.childComponents.size() ?? 0) > crowd;
      return isCrowded && Math.max(image.shown.width, image.shown.height) * printed <= middleSide ? this.middle : '';
    }
    return (pixels <= thumbnailSide && this.thumbnail) || (pixels > middleSide && this.isInView ? '' : this.middle);
  }

  get isThumbnail(): boolean {
    return this.address !== '' && this.address === this.thumbnail;
  }

  /** Chooses the picture when none shows that would have to stay until the other one is there. Answers whether that is another one. */
  choose(): boolean {
    const before = this.address;
    this.address = this.wanted;
    return this.address !== before;
  }

  /** The other one takes the place of what shows as soon as it can be painted. */
  async follow(): Promise<void> {
    // A page whose picture is taken would show it half changed.
    if (qz_main.RENDER) return;
    this.watchView();
    const { wanted, image } = this;
    const source = wanted || image.shownAddress;
    if (wanted === this.address || source === this.coming) return;
    this.coming = source;
    // One that does not come is missed where it shows.
    const picture = await loadPicture(source).catch(() => null);
    // Previews beside the view do not wait to be painted: they would hold up those within it.
    if (this.isSeen) await picture?.decode().catch(() => {});
    if (this.coming !== source) return;
    this.coming = '';
    if (this.choose()) image.render();
  }

  private watchView(): void {
    const isNeeded = this.pixels > middleSide && this.middle !== '';
    if (isNeeded === (this.watch !== null)) return;
    this.watch?.disconnect();
    this.watch = null;
    this.isInView = false;
    if (!isNeeded) return;
    this.watch = new IntersectionObserver((entries) => {
      this.isInView = entries.at(-1)?.isIntersecting === true;
      void this.follow();
    });
    this.watch.observe(this.image.element);
  }

  private get isSeen(): boolean {
    const { editorController } = qz_main;
    return editorController !== undefined && areOverlapping(uprightBox(this.image), editorController.areaAround(0));
  }

  /** The preview could not be loaded: the whole picture shows from now on. */
  giveUp(): void {
    this.missing.push(this.address);
    this.address = '';
  }

  /** What tells where the picture is empty, as soon as that is there. Reading a whole photo would hold up the pointer. */
  get readable(): HTMLImageElement | null {
    const { thumbnail, image } = this;
    if (!thumbnail || this.address === thumbnail || !image.onPage?.drawnArea) return image.img;
    if (this.sample?.getAttribute('src') !== thumbnail) {
      this.sample = Object.assign(new Image(), { crossOrigin: crossOriginOf(thumbnail), src: thumbnail });
      this.sample.onload = () => image.onPage?.connections.updateConnection(image);
    }
    return this.sample.complete && this.sample.naturalWidth > 0 ? this.sample : null;
  }
}
