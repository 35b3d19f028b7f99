/*
 * Shows in a dialog the picture that belongs to a suggestion and a newly drawn picture of the open
 * page, next to each other or one over the other. `openDesign` starts the loading and opens the
 * dialog, whose bar and body are drawn from the fields of the controller. The controls write those
 * fields through `change`, which asks for the next drawing. Loading ends in two pictures or in the
 * text of a problem. The object URLs of the pictures live until the dialog has closed.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_FeedbackManager } from '#common/managers.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import { fetchFromService } from '#common/remote.ts';
import { choice, slider, toolButton } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { clamp } from '#contract/clamp.ts';
import type { CommentController } from './CommentController.ts';
import { copyOf, drawPagePicture } from './picture.ts';
import { idsOf } from './posting.ts';

/**
 * The size is in the picture's own pixels; `overlay` needs it to bring both pictures to one scale.
 * `url` is an object URL, which `openDesign` revokes.
 */
interface Picture {
  readonly title: string;
  readonly url: string;
  readonly width: number;
  readonly height: number;
}

const layouts = { side: 'Side by side', overlay: 'Overlay' };
/**
 * The keys stand in the order of the CSS `inset` shorthand, because `overlay` joins the values as
 * they come. Replacing one key in a spread copy keeps that order.
 */
const unclipped = { top: 0, right: 0, bottom: 0, left: 0 };
type Edge = keyof typeof unclipped;
const opposite = { top: 'bottom', right: 'left', bottom: 'top', left: 'right' } as const;

/**
 * What `change` may set. The names must be those of the controller's fields, since the values are
 * assigned straight onto the instance.
 */
interface Look {
  readonly layout: keyof typeof layouts;
  readonly isSwapped: boolean;
  readonly opacity: number;
  readonly clipRect: typeof unclipped;
}

/** A suggested design beside the page as it is now, or over it. */
export class ComparePageController {
  /** The two pictures; the second lies on top in the overlay. */
  private pictures: Picture[] = [];
  private problem = '';
  private layout: keyof typeof layouts = 'side';
  private isSwapped = false;
  private opacity = 0.5;
  /** How much of the top picture is cut away at each edge, in per cent. */
  private clipRect = { ...unclipped };
  /**
   * Set by `bar` when the dialog is first drawn, because `openDialog` hands nothing back while the
   * dialog is open. A redraw asked for earlier is skipped, and the first drawing then shows what
   * has come so far.
   */
  private dialog: Dialog<void> | undefined;

  constructor(
    private readonly comments: CommentController,
    private readonly commentObj: QZ_Feedback,
  ) {}

  async openDesign(): Promise<void> {
    // Not awaited yet, so that the dialog opens at once and shows the busy line meanwhile.
    const loading = this.loadCompareImages();
    await openDialog({
      title: 'Suggested by ',
      named: this.commentObj.creatorName ?? '',
      bar: (dialog) => this.bar(dialog),
      body: () => this.body(),
    });
    // The user may close the dialog before the pictures have come. Without this wait the loop
    // below would find an empty list, and URLs made later would never be released.
    await loading;
    for (const { url } of this.pictures) URL.revokeObjectURL(url);
  }

  private async loadCompareImages(): Promise<void> {
    const { editor } = this.comments;
    try {
      // The second picture is drawn from the page that is open, so that page has to be the one the
      // comment is about.
      if (!editor.pageloaded || editor.page?.eid !== this.commentObj.pageid) throw new Error("That page isn't available");
      const [response, own] = await Promise.all([fetchFromService(this.commentObj.attachURL), drawPagePicture(editor, editor.page)]);
      if (!response.ok) throw new Error('The picture of the suggestion is missing.');
      // Assigned in one go after both are measured: `body` sees no picture or two, and `overlay`
      // relies on two. The order decides which one is on top.
      this.pictures = [await measure('Suggested design', await response.blob()), await measure('Current page', own)];
    } catch (error) {
      this.problem = problemText(error);
    }
    this.dialog?.redraw();
  }

  private change(values: Partial<Look>): void {
    Object.assign(this, values);
    this.dialog?.redraw();
  }

  /** Restores the design as a page of its own, beside the one that it was suggested for. */
  private async restoreAsHandler(): Promise<void> {
    const { editor } = this.comments;
    const { page } = editor;
    const design = await QZ_FeedbackManager.getSuggestedDesign(QZ_UserSession.getUser(), idsOf(this.commentObj));
    if (!design || !page) throw new Error('Only the picture of this suggestion was kept.');
    // The copy is made before the dialog closes. If fetching or copying fails, the problem is told
    // and the comparison stays open.
    const copy = await copyOf(page, design);
    this.dialog?.close();
    editor.clearModes();
    await (await editor.use('pageController'))?.addCopy(copy, page, `${page.pageName} (suggestion)`);
  }

  private bar(dialog: Dialog<void>): unknown {
    this.dialog = dialog;
    const setOpacity = (opacity: number) => this.change({ opacity });
    const tools = html`${slider('Opacity', { value: this.opacity, write: setOpacity, preview: setOpacity })}
      ${toolButton('Swap', 'arrows-exchange', () => this.change({ isSwapped: !this.isSwapped, clipRect: { ...unclipped } }))}
      ${toolButton('Reset', 'restore', () => this.change({ clipRect: { ...unclipped } }))}`;
    const restore = html`<button class="qz-btn" @click=${() => this.restoreAsHandler().catch(tellProblem)}>Restore as new page</button>`;
    return html`<span class="qz-quiet qz-clip qz-grow">${this.commentObj.message}</span>
      ${this.layout === 'overlay' ? tools : nothing}
      ${choice('Layout', { value: this.layout, write: (layout) => this.change({ layout }) }, layouts)}
      <button class="qz-btn" @click=${() => this.comments.openAttachmentHandler(this.commentObj)}>${icon('download')}Download</button>
      ${this.comments.editor.rights.mayChangeSiteMap && this.pictures.length > 0 ? restore : nothing}`;
  }

  private body(): unknown {
    const figure = ({ title, url }: Picture) => html`<figure><figcaption>${title}</figcaption><img src=${url} alt=${title} /></figure>`;
    const content = () => {
      // The problem is asked for first: after a failure the list is empty too, and would otherwise
      // look as if it were still loading.
      if (this.problem) return emptyState('The designs cannot be compared', { icon: 'alert-circle', text: this.problem });
      if (this.pictures.length === 0) return busyLine('Loading the designs');
      return this.layout === 'side' ? this.pictures.map(figure) : this.overlay();
    };
    return html`<div class="qz-well is-canvas compare" tabindex="0" autofocus>${content()}</div>`;
  }

  /** Both at one scale, from the same corner. */
  private overlay(): unknown {
    // Unswapped, the current page lies over the suggested design. `toReversed` returns a new
    // array, so the side by side layout keeps its order.
    const [below, above] = (this.isSwapped ? this.pictures.toReversed() : this.pictures) as [Picture, Picture];
    // The box is as large as the larger measure in each direction. With pictures of 1000 × 800 and
    // 800 × 1200 it is 1000 × 1200, and the second image gets a width of 80%.
    const [width, height] = [Math.max(below.width, above.width), Math.max(below.height, above.height)];
    const inset = Object.values(this.clipRect)
      .map((share) => `${share}%`)
      .join(' ');
    const image = (picture: Picture) =>
      html`<img src=${picture.url} alt=${picture.title} style="width: ${(100 * picture.width) / width}%" />`;
    return html`<figure>
      <figcaption>${above.title} over ${below.title.toLowerCase()}</figcaption>
      <div class="compare-overlay" style="width: ${width}px; aspect-ratio: ${width} / ${height}">
        ${image(below)}
        <div style="opacity: ${this.opacity}; clip-path: inset(${inset})">${image(above)}</div>
        <div class="compare-clip" style="inset: ${inset}">${(Object.keys(unclipped) as Edge[]).map((edge) => this.handle(edge))}</div>
      </div>
    </figure>`;
  }

  /**
   * One of four grips on the edges of the cut. All of them end in `cut`, which keeps the share
   * between 0 and what the opposite edge leaves: with 30% cut at the left, the right edge stops at
   * 70%, so the edges meet but never cross.
   */
  private handle(edge: Edge): unknown {
    const cut = (share: number) =>
      this.change({ clipRect: { ...this.clipRect, [edge]: clamp(share, 0, 100 - this.clipRect[opposite[edge]]) } });
    const move = ({ currentTarget, clientX, clientY, pointerId }: PointerEvent) => {
      const handle = currentTarget as Element;
      // The capture is set on pointerdown, so a pointer that merely passes over the handle yields
      // false here and cuts nothing.
      const box = handle.hasPointerCapture(pointerId) && handle.closest('.compare-overlay')?.getBoundingClientRect();
      const isUpright = edge === 'top' || edge === 'bottom';
      // Turns the distance from the edge into a share that grows inwards. In a box from x = 200 to
      // x = 1000, a pointer at 800 gives the right edge -100 × (800 - 1000) / 800 = 25%.
      const inwards = edge === 'top' || edge === 'left' ? 100 : -100;
      if (box) cut((inwards * ((isUpright ? clientY : clientX) - box[edge])) / (isUpright ? box.height : box.width));
    };
    // Up and Right raise the value by 5 at whichever edge, as is usual for a slider, even where
    // the handle then moves the other way on the screen.
    const useKey = ({ key }: KeyboardEvent) => key.startsWith('Arrow') && cut(this.clipRect[edge] + (/Up|Right/.test(key) ? 5 : -5));
    return html`<i
      class="qz-handle is-${edge}"
      role="slider"
      tabindex="0"
      aria-label="Cut at the ${edge}"
      aria-valuenow=${Math.round(this.clipRect[edge])}
      @pointerdown=${({ currentTarget, pointerId }: PointerEvent) => (currentTarget as Element).setPointerCapture(pointerId)}
      @pointermove=${move}
      @keydown=${useKey}
    ></i>`;
  }
}

/**
 * Decodes the file just to learn its size. A file that is no readable image rejects before a URL
 * is made for it, and `loadCompareImages` turns that into the problem text.
 */
async function measure(title: string, file: Blob): Promise<Picture> {
  const { width, height } = await createImageBitmap(file);
  return { title, url: URL.createObjectURL(file), width, height };
}
