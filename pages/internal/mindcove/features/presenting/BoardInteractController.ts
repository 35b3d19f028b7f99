/*
 * Lists, adds, edits and deletes the click link of a board component or group. The list shows the
 * link that linkOf finds, and its buttons lead to a text prompt for a web address or to picking a
 * target on the board. Either way the result becomes a single action that goes through
 * addActionCommon to store, where the whole set of interactions is serialised into interactJson.
 * Both ways of adding first ask isRefused, so nothing opens where links may not be made.
 */
import './presenting.css';
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { webAddress } from '#common/utils/addresses.ts';
import { getCookie, setCookie } from '#common/utils/cookies.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { checkBox, smallButton } from '#common/widgets/controls.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { helpVideo } from '#common/widgets/help-video.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { alert, askText, confirm } from '#common/widgets/questions.ts';
import { hasItems } from '#editor/components/base/items.ts';
import { InteractController } from '#editor/features/interactions/InteractController.ts';
import { itemLinks } from '#editor/features/interactions/item-listing.ts';
import { type Action, interactObj } from '#editor/model/interactions.ts';
import { isGroup, type Owner } from '#editor/model/PropertyStore.ts';
import { linkIdOf, linkName, linkOf } from './board-links.ts';

const helpCookie = 'inapphelp_complink';

/**
 * The interactions of a board, where a component or group has one link, which a click follows: a new one replaces the old. So may each item
 * of a list.
 */
export class BoardInteractController extends InteractController {
  override listInteractions(owner: Owner): unknown {
    const link = linkOf(owner);
    const isWeb = link?.type === 'weblink';
    // A link to a page also takes the second branch: editing it means picking a component, and the
    // result is stored as a complink under the same id.
    const edit = () => (isWeb ? this.addWebLink(owner, link) : this.addScroll2Comp(owner, link));
    const present =
      link &&
      html`<div class="interact-row">
        <button class="interact-name" title="Click to edit action" @click=${edit}>
          ${icon(isWeb ? 'world' : 'arrow-right')}<span class="qz-clip">${linkName(this.editor, link)}</span>
        </button>
        ${smallButton('Delete action', 'trash', () => this.delActionItemClick(owner, link))}
      </div>`;
    return html`<div class="is-wide" role="group" aria-label="Interactions">
      ${present ?? ''}
      <button class="qz-row" @click=${() => this.addWebLink(owner)}>${icon('plus')}Add Web Link</button>
      <button class="qz-row" @click=${() => this.addScroll2Comp(owner)}>${icon('plus')}Add Internal Link</button>
    </div>
    ${!isGroup(owner) && hasItems(owner) ? itemLinks(this, owner) : ''}`;
  }

  /** The one link stands among the interactions. */
  override pageLink(): unknown {
    return undefined;
  }

  /**
   * Asks until the address is accepted or the prompt comes back empty, which leaves the link as it
   * was. A refused address is handed on as value, so the next prompt starts from what was typed.
   */
  async addWebLink(owner: Owner, edited?: Action, value = edited?.weburl): Promise<void> {
    if (this.isRefused()) return;
    const weburl = await askText('Web link', { label: 'Web URL', value, action: 'Save' });
    if (!weburl) return;
    if (webAddress(weburl)) return this.addActionCommon(owner, { id: edited?.id ?? guidGenerator(), type: 'weblink', weburl });
    await alert('Only http and https addresses can be linked');
    await this.addWebLink(owner, edited, weburl);
  }

  async addScroll2Comp(owner: Owner, edited?: Action): Promise<void> {
    if (this.isRefused()) return;
    closePopovers();
    // The help precedes a new link only, and only until the cookie holds yes. Picking waits for
    // the dialog and ignores its result.
    if (!edited && getCookie(helpCookie) !== 'yes') await showCompHelp();
    const target = await this.editor.pickComponent('selectcomporgroup');
    // Keeping the id of an edited action makes this a change to that action; a new link gets a
    // fresh id.
    if (target) this.addActionCommon(owner, { id: edited?.id ?? guidGenerator(), type: 'complink', compid: linkIdOf(target) });
  }

  /** Every link, whatever its kind. */
  removeWebLink(owner: Owner): void {
    // This also drops actions of other events, while delActionItemClick takes out a single id.
    this.store(owner, {});
  }

  private async delActionItemClick(owner: Owner, { id }: Action): Promise<void> {
    if (!(await confirm('Delete this action item?', { action: 'Yes', danger: true }))) return;
    // An id can stand in a list as plain text or inside an action object, so both are matched.
    // With id a, the lists [{id: a}] and [a] both become empty; values that are not lists pass
    // through.
    const without = (list: unknown) => (Array.isArray(list) ? list.filter((entry) => entry !== id && entry?.id !== id) : list);
    this.store(owner, Object.fromEntries(Object.entries(interactObj(owner)).map(([key, list]) => [key, without(list)])));
  }

  private addActionCommon(owner: Owner, action: Action): void {
    // Lists of other events survive the spread, but the click list is overwritten with one entry,
    // which keeps a component to one link.
    this.store(owner, { ...interactObj(owner), qz_event_mouseclick: [action], allactions: [action.id] });
  }

  private store(owner: Owner, interactions: object): void {
    // The owner is altered inside the callback given to change. Object.assign skips a falsy
    // source, so link is touched only where it was set.
    this.change(owner, () => Object.assign(owner, { interactJson: JSON.stringify(interactions) }, owner.link && { link: '' }));
  }

  /**
   * Not a plain test: it also tells the user which mode forbids the link, so call it once per
   * attempt.
   */
  private isRefused(): boolean {
    const place = this.editor.EDITCOMPMODE ? 'Symbol editor' : qz_main.SUGGESTMODE && 'Suggest mode';
    if (place) display_ActionIndicator(`${place} does not allow prototyping`);
    return Boolean(place);
  }
}

function showCompHelp(): Promise<unknown> {
  // Unticking writes no, which counts like a missing cookie: the help appears again next time.
  const isKnown = { value: getCookie(helpCookie) === 'yes', write: (isOn: boolean) => setCookie(helpCookie, isOn ? 'yes' : 'no') };
  return openDialog({
    title: 'Make Slideshows with Internal Links',
    width: 460,
    body: () =>
      html`${helpVideo('mindcove/inapphelp/slideshow1.webm')}
        <p>Select components like sections and automatically navigate with arrow keys or link buttons during presentation</p>
        ${checkBox('Do not show this again', isKnown)}`,
    footer: (dialog) => html`<button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close()}>Pick the target</button>`,
  });
}
