/*
 * Draws the public link of a space: a head with a switch, an editor for the end of the address,
 * and a list of the items with links of their own. The field `slug` decides the mode, as null
 * shows the plain state and a string, even an empty one, opens the editor. Handlers change the
 * fields and then ask for a redraw, while creating, changing and removing the link run through
 * `steps`, which also holds the problem to show. The items are fetched by the first draw that
 * needs them and kept from then on.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { QZ_AtelionManager, QZ_PowerupManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { toolButton } from '#common/widgets/fields/choices.ts';
import { notice } from '#common/widgets/notice.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { confirm } from '#common/widgets/questions.ts';
import { isPowerup, publicSlug, spaceLinkURL, spacePrefix } from './addresses.ts';
import { setSpaceLink } from './links.ts';
import { ProjectLink } from './ProjectLink.ts';
import { addressWarning, errorLine, linkHead, reveal, Steps, sharingField, tellLive } from './parts.ts';
import type { Wording } from './wording.ts';

/** The public link of a workspace, and which of its items it lists. */
export class SpaceLink {
  isExpanded = false;
  /** The items show before there is a link, too. */
  listsAlways = false;

  private readonly steps: Steps;
  private readonly links: ProjectLink;
  /** The end of the address while it is edited. */
  private slug: string | null = null;
  /**
   * Missing while the items load and also when that failed; `hasFailed` tells the two apart.
   */
  private items?: QZ_Project[];
  /**
   * Stays set after the load has ended. It keeps later draws from fetching again, which also means
   * that a failed load is not repeated by this object.
   */
  private loading?: Promise<void>;
  private hasFailed = false;

  constructor(
    private readonly space: QZ_Atelion,
    private readonly words: Wording,
    itemWords: Wording,
    private readonly redraw: () => void,
  ) {
    this.steps = new Steps(redraw);
    // A function is passed because the items are not there yet at this point; it reads whatever
    // array is current when it is called.
    this.links = new ProjectLink(itemWords, redraw, () => this.items ?? []);
  }

  draw(): TemplateResult {
    const { space, slug } = this;
    // The editor starts with the end of the present address, which is the space's id where no
    // other was set.
    const edit = () => this.setSlug(publicSlug(space));
    // Switching on merely opens the editor, and nothing is public until the link is created there.
    // Switching off asks before it removes.
    const toggle = (isOn: boolean) => (isOn ? edit() : void this.removePublicLink());
    // Editing an existing link hides the items. While a first link is being made they stay,
    // provided that `listsAlways` is set.
    const isChanging = space.share && slug !== null;
    const address = space.share ? spaceLinkURL(space) : '';
    return html`${linkHead('Public link', address, 'Anyone with the link can view this space', toggle, toolButton('Edit link', 'pencil', edit))}
    ${slug === null ? errorLine(this.steps.problem) : this.editor(slug)}${(space.share || this.listsAlways) && !isChanging ? this.itemList() : nothing}`;
  }

  private editor(value: string): TemplateResult {
    const submit = () => void this.savePublicLink();
    return html`<div class="sharing-box" ${ref(reveal)}>
      ${sharingField('URL slug', { value, write: (text) => this.setSlug(text), submit, prefix: spacePrefix() })}${this.space.share ? addressWarning(publicSlug(this.space), value) : nothing}${errorLine(this.steps.problem)}
      <div class="qz-line">
        <span class="qz-grow"></span>
        <button class="qz-btn" @click=${() => this.setSlug(null)}>Cancel</button>
        <button class="qz-btn is-main" ?disabled=${this.steps.isRunning} @click=${submit}>${this.space.share ? 'Save link' : 'Create link'}</button>
      </div>
    </div>`;
  }

  private itemList(): unknown {
    // Drawing itself starts the load. The load calls for a redraw when it ends, and that draw
    // finds the promise set and goes on to the items or the error.
    this.loading ??= this.loadSpaceItems();
    const { items, isExpanded } = this;
    if (!items) return this.hasFailed ? errorLine('The boards could not be loaded.') : busyLine('Loading projects');
    const live = items.filter(({ share }) => share).length;
    const toggle = () => {
      this.isExpanded = !isExpanded;
      this.redraw();
    };
    const rows = items.map((item) => html`<li>${this.links.row(item, item.title || 'Untitled', itemMeta(item))}</li>`);
    const list =
      rows.length > 0
        ? html`<ul class="sharing-items" aria-label="Items">${rows}</ul>`
        : html`<p class="qz-quiet">This space has nothing that can be shared publicly yet.</p>`;
    // The button acts on the dashboard, so it shows only if the dashboard has this very space open
    // and at least one item is public.
    const { atelionController: dashboard } = qz_main;
    const mayShow = live > 0 && dashboard?.openSpace?.id === this.space.id;
    return html`<div class="sharing-row">
        <span class="qz-grow">${live === 1 ? '1 public project' : `${live} public projects`} <span class="qz-quiet">(${live} of ${items.length})</span></span>
        ${mayShow ? html`<button class="qz-btn is-plain" @click=${() => dashboard?.listPublicProjects?.()}>Show only these</button>` : nothing}
        <button class="qz-btn" aria-expanded=${isExpanded} @click=${toggle}>${isExpanded ? 'Hide' : 'Manage'}</button>
      </div>
      ${isExpanded ? html`<div ${ref(reveal)}>${list}</div>` : nothing}`;
  }

  private async loadSpaceItems(): Promise<void> {
    const { id, clientid, creator } = this.space;
    // A failed request becomes null instead of a rejection, since nobody awaits `loading` and an
    // error would go unhandled.
    const answer = await QZ_AtelionManager.getAtelionData(QZ_UserSession.getUser(), id, clientid, creator, false, false).catch(() => null);
    this.hasFailed = !answer;
    const items = answer?.projects
      .filter(({ isdeleted, projectType }) => !isdeleted && projectType !== 'pinpage' && projectType !== 'thirdpartyapp')
      .map((item) => new QZ_Project().cast(item));
    // The power-ups are looked up only if the space has one, which spares the request otherwise.
    const closed = items?.some(isPowerup) ? await listClosedPowerups() : [];
    // A shared item stays even if its power-up is closed, so a link that exists remains in view.
    // With p1 closed, an unshared item of p1 drops out and a shared one is kept. Items without a
    // power-up are not affected.
    this.items = items?.filter(({ share, powerupId }) => share || !closed.includes(powerupId));
    this.redraw();
  }

  private setSlug(slug: string | null): void {
    this.slug = slug;
    // A problem belongs to the text that caused it, so typing, cancelling or reopening the editor
    // clears it.
    this.steps.problem = '';
    this.redraw();
  }

  private savePublicLink(): Promise<void> {
    return this.steps.run(async () => {
      // Null would tell `setSpaceLink` to remove the link, so it must not get through here. If the
      // call rejects, the next line is skipped and the editor stays open with the text as typed.
      await setSpaceLink(this.space, this.slug ?? '', this.words);
      this.slug = null;
      // The address is built only now because `setSpaceLink` has just written the new slug onto
      // the space.
      tellLive(spaceLinkURL(this.space), this.words);
    });
  }

  private removePublicLink(): Promise<void> {
    return this.steps.run(async () => {
      // Declining ends the step with the link and the record as they were.
      if (!(await confirm('Remove space link?', { action: 'Remove', detail: 'The links of its projects stay.', danger: true }))) return;
      await setSpaceLink(this.space, null, this.words);
      this.slug = null;
      notice(this.words.removed);
    });
  }
}

/** The ids of the power-ups that visitors never see, and the service gives no link. */
async function listClosedPowerups(): Promise<string[]> {
  // If the lookup fails, no power-up counts as closed, so the list shows too many items rather
  // than none.
  const all = await QZ_PowerupManager.listAllPowerups(QZ_UserSession.getUser(), null).catch(() => []);
  return all.filter(({ isPublic }) => !isPublic).map(({ id }) => id);
}

const kinds: Record<string, string> = {
  designfile: 'Design file',
  designembed: 'Embed',
  powerup: 'Powerup',
  powerupproject: 'Powerup',
  app: 'App',
};
const drawings: Record<string, string> = { mindcove: 'Mindcove', doc: 'Document', designer: 'Design' };

/**
 * The project type wins over the drawing type: an app is "App" whatever its drawing type, while a
 * "uidrawing" with drawing type "doc" falls through to "Document". What neither table knows is a
 * "Wireframe".
 */
const itemMeta = ({ projectType, drawingType }: QZ_Project) => kinds[projectType] ?? drawings[drawingType] ?? 'Wireframe';
