/*
 * Sends a wish for a picture or clip to a model and puts the result into the scene it was asked
 * for. open checks the permissions, asks the user and calls make, which keeps a Making in the set
 * for as long as the request runs. places draws those of the scene that shows, and follow redraws
 * them each second. Several can run at once, also for scenes that are not showing.
 */
import { html, nothing } from 'lit';
import { addressNow } from '#common/media/picture-address.ts';
import { tellProblem } from '#common/problems.ts';
import { formatMediaTime } from '#common/utils/amounts.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { cutText } from '#contract/cut-text.ts';
import type { DesignPage, DesignRect, ElementOf } from '#contract/powerups/design.ts';
import { boxFor, hasRecording, type MediaOrder } from '#contract/powerups/video.ts';
import { editLater } from '../edit-later.ts';
import type { QZ_VideoMaker_ID } from '../QZ_VideoMaker_ID.ts';
import { makeClip, makePicture } from './made-media.ts';

/** What is being made for a scene. */
interface Making {
  /**
   * The id of the scene, as the user may move to another one meanwhile.
   */
  readonly scene: string;
  /**
   * In the units of the page, not in pixels of the screen.
   */
  readonly box: DesignRect;
  readonly kind: MediaOrder['kind'];
  /** In milliseconds since the epoch. */
  readonly since: number;
  /**
   * Aborts the request. The entry then leaves the set when make ends.
   */
  cancel(): void;
}

/** The pictures and films that this window has a model make for scenes, while the user goes on working. */
export class Orders {
  private readonly makings = new Set<Making>();
  /**
   * Runs just while something is being made.
   */
  private ticks: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly video: QZ_VideoMaker_ID) {}

  /** Asks what is to be made for the scene that shows, perhaps of one of its pictures. */
  async open(kind: MediaOrder['kind'], pictureId?: string): Promise<void> {
    const { video } = this;
    const { page: scene, isReadonly, editor } = video;
    if (isReadonly || qz_main.FILEMODE) return;
    if (!scene) {
      display_ActionIndicator('Pick a size or a template first, then make pictures and clips for it.');
      return;
    }
    // Asked before the dialog opens, so nobody describes a picture that could not be stored.
    if (!(await editor.use('imageController'))?.mayUpload()) return;
    const found = scene.els.find(({ id }) => id === pictureId);
    // A locked picture, or an element of another type, counts as none: it is neither animated nor
    // replaced.
    const picture = found?.type === 'image' && !found.lock ? found : undefined;
    const { askForMedia } = await import('./ask-for-media.ts');
    const order = await askForMedia({ kind, picture, hasClip: hasRecording(scene) });
    // The scene may have been deleted while the dialog was open, and then nothing is ordered.
    const isThere = video.document?.pages.some(({ id }) => id === scene.id);
    if (order && isThere) await this.make(order, scene, picture).catch(tellProblem);
  }

  /** Stands where they will be. */
  places(): unknown {
    const { page } = this.video;
    const shown = [...this.makings].filter(({ scene }) => scene === page?.id);
    if (!page || shown.length === 0) return nothing;
    const place = ({ box, kind, since, cancel }: Making) => {
      // Percentages keep the place right at any zoom: an x of 480 on a page 1920 wide is 25%.
      const share = (length: number, whole: number) => `${(100 * length) / whole}%`;
      const style = `left: ${share(box.x, page.w)}; top: ${share(box.y, page.h)}; width: ${share(box.w, page.w)}; height: ${share(box.h, page.h)}`;
      const words = `Making the ${kind === 'video' ? 'clip' : 'picture'}… ${formatMediaTime((Date.now() - since) / 1000)}`;
      return html`<div class="video-making" style=${style}>
        <div>${busyLine(words)}<button class="qz-btn" @click=${cancel}>Cancel</button></div>
      </div>`;
    };
    return shown.map(place);
  }

  /**
   * A scene without a look of its own takes the first one found in the document, so that its
   * pictures match the rest. Failures are passed on to open, which tells the user.
   */
  private async make(
    { prompt, ...order }: MediaOrder & { prompt: string },
    { id: scene, w, h, look = this.video.document?.pages.find((each) => each.look)?.look }: DesignPage,
    picture?: ElementOf<'image'>,
  ): Promise<void> {
    const { video } = this;
    const { kind, mode } = order;
    const box = boxFor(order, { w, h }, picture);
    const job = new AbortController();
    const making: Making = { scene, box, kind, since: Date.now(), cancel: () => job.abort() };
    this.follow(making, true);
    try {
      const src = mode === 'animate' ? picture?.src : undefined;
      const words = [prompt, look?.style && `Style: ${look.style}`].filter(Boolean).join('\n\n');
      // The address of a picture goes along only for 'animate'. Without one, the spread adds no
      // key at all.
      const wish = { prompt: words, w: Math.round(box.w), h: Math.round(box.h), ...(src && { imageurl: addressNow(src) }) };
      const made =
        kind === 'video'
          ? { film: { ...(await makeClip(wish, job.signal)), title: cutText(prompt, 60) } }
          : { picture: await makePicture(wish, job.signal) };
      // Names the picture that the result replaces. With 'add', or without a picture, it is placed
      // as something new.
      const instead = mode === 'add' ? undefined : picture?.id;
      editLater(video, () => video.changeVideo('placeMade', { scene, instead, box, prompt, ...made }));
    } finally {
      // Runs after success, failure and cancelling alike, so that no place stays behind with its
      // seconds counting.
      this.follow(making, false);
    }
  }

  /** Adds or removes what is being made. While there is something, its seconds are counted. */
  private follow(making: Making, isNew: boolean): void {
    const { makings, video } = this;
    if (isNew) makings.add(making);
    else makings.delete(making);
    // Cleared on each call, so there is never more than one timer, and none once the set is empty.
    clearInterval(this.ticks);
    if (makings.size > 0) this.ticks = setInterval(() => video.redraw(), 1000);
    video.redraw();
  }
}
