/*
 * Switches the public links of items on and off and opens an editor or an embed box beneath a row.
 * Each action is a step that first closes what is open and then notes its item, so one box and one
 * problem serve all rows. A first link may need an answer from the user and the end of the board's
 * privacy before it is made. Removing a link takes those of the pinned power-ups with it.
 */
import { html, nothing, type TemplateResult } from 'lit';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { toolButton } from '#common/widgets/fields/choices.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { itemLinkURL } from './addresses.ts';
import { askForLink } from './ask-for-link.ts';
import { EmbedBox } from './EmbedBox.ts';
import { LinkEditor } from './LinkEditor.ts';
import { associatedPublicPowerups, linkCaps, loadLinkPermissions, loadSiblings, setItemPublic } from './links.ts';
import type { Privacy } from './Privacy.ts';
import { errorLine, linkHead, Steps, tellLive } from './parts.ts';
import type { Wording } from './wording.ts';

/** The public links of items, each a row under which its editor or its embed code opens, one at a time. */
export class ProjectLink {
  /**
   * Shared by all rows; itemId tells which of them shows the problem.
   */
  private readonly steps: Steps;
  /** The item of the last step, and what is open under it. */
  private itemId = '';
  private box?: LinkEditor | EmbedBox;

  constructor(
    private readonly words: Wording,
    private readonly redraw: () => void,
    /** Lists the projects of the same workspace: pinned power-ups follow their drawing. */
    private readonly siblings: (item: QZ_Project) => QZ_Project[] | Promise<QZ_Project[]> = loadSiblings,
    private readonly privacy?: Privacy,
  ) {
    this.steps = new Steps(redraw);
  }

  /** The block of the one project that is shared. */
  draw(item: QZ_Project): TemplateResult {
    return this.row(item, linkCaps(item).canEmbed ? 'Public link & embed' : 'Public link', 'Anyone with the link can view this project');
  }

  row(item: QZ_Project, title: string, offer: string): TemplateResult {
    const { canEdit, canEmbed } = linkCaps(item);
    const tools = [
      canEmbed ? toolButton('Embed code', 'code', () => this.toggleEmbedBox(item)) : nothing,
      canEdit ? toolButton('Edit link', 'pencil', () => this.openLinkEditor(item)) : nothing,
    ];
    const toggle = (isOn: boolean) => this.run(item, () => (isOn ? this.makeItemPublic(item) : this.removeItemLink(item)));
    // Other rows get nothing, even while a box is open.
    const beneath = item.id === this.itemId ? [errorLine(this.steps.problem), this.box?.draw()] : nothing;
    return html`${linkHead(title, item.share ? itemLinkURL(item) : '', offer, toggle, tools)}${beneath}`;
  }

  openLinkEditor(item: QZ_Project): void {
    this.run(item, async () => {
      // The editor copies the permissions in its constructor, so they have to be there before it
      // is made.
      await loadLinkPermissions(item);
      this.box = this.editorOf(item);
    });
  }

  private editorOf(item: QZ_Project, begin?: () => Promise<unknown>): LinkEditor {
    // Closing is a step that does nothing, since each step starts by clearing the box.
    return new LinkEditor(item, this.words, this.redraw, () => this.run(item, async () => {}), begin);
  }

  private toggleEmbedBox(item: QZ_Project): void {
    // Read before the step clears the box. Otherwise a second click would open the embed code
    // again instead of closing it.
    const isShown = item.id === this.itemId && this.box instanceof EmbedBox;
    this.run(item, async () => {
      // The open page counts only if the editor shows this very project. For another one the code
      // has no page.
      const { projectObj, page } = qz_main.editorController ?? {};
      if (!isShown) this.box = new EmbedBox(item, this.redraw, projectObj?.id === item.id ? page?.eid : undefined);
    });
  }

  private async makeItemPublic(item: QZ_Project): Promise<void> {
    // A power-up names its drawing by category. If that drawing is found without a link, an alert
    // ends the step; if it is not found, the power-up goes ahead alone.
    const drawing = item.projectType === 'powerup' && (await this.siblings(item)).find(({ id }) => id === item.category);
    if (drawing && !drawing.share)
      return alert(
        `Its associated UI drawing project - ${drawing.title} should be made public, in order to generate public URL for this powerup.`,
      );
    const answer = await askForLink(item);
    // Wrapped in a function so that the board stays private until a link is really to be made.
    const begin = async () => this.privacy?.end();
    // The editor receives begin and so does not ask a second time. Cancelling there moves nothing.
    if (answer === 'choose') this.box = this.editorOf(item, begin);
    if (answer !== 'create') return;
    // A rejection here ends the step before the item is made public.
    await begin();
    await setItemPublic(item, true, this.words);
    tellLive(itemLinkURL(item), this.words);
  }

  private async removeItemLink(item: QZ_Project): Promise<void> {
    // Looked up before the question, whose words depend on whether there are any.
    const pinned = associatedPublicPowerups(item, await this.siblings(item));
    const question =
      pinned.length > 0
        ? 'Removing this public link also removes the public link of its pinned powerups. Remove?'
        : 'Remove this public link?';
    if (!(await confirm(question, { action: 'Remove', danger: true }))) return;
    // Each removal runs to its end whatever happens to the others. If one of three fails, the
    // message says so although two links may be gone.
    const answers = await Promise.allSettled([item, ...pinned].map((target) => setItemPublic(target, false, this.words)));
    if (answers.some(({ status }) => status === 'rejected')) throw new Error(this.words.notRemoved);
    notice(this.words.removed);
  }

  /** Each step begins by closing what is open. */
  private run({ id }: QZ_Project, step: () => Promise<void>): void {
    this.redraw();
    void this.steps.run(() => {
      // Set before the step runs, so that a failure appears under the row it belongs to.
      this.itemId = id;
      this.box = undefined;
      return step();
    });
  }
}
