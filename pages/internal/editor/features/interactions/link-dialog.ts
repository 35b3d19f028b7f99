/*
 * Asks for the target of a link in a dialog with three tabs, and gives back a choice, 'remove', or
 * undefined when nothing was chosen. The open tab is a key into two tables, one that draws its
 * content and one that checks and saves it. The typed address and the two trees live outside the
 * dialog body, so they last through its redraws. Picking a component on the canvas starts only
 * after the dialog has closed with 'pick', and its result takes the same form as one chosen from
 * the tree.
 */
import { html, nothing } from 'lit';
import { webAddress } from '#common/utils/addresses.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { alert } from '#common/widgets/questions.ts';
import { tabs } from '#common/widgets/tabs.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { type Layer, layerId, layersOf } from '../../components/base/layers.ts';
import type { Action } from '../../model/interactions.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { TreeChoice } from '../../window/TreeChoice.ts';
import { pickButton } from './choose-target.ts';

/** The target of a link: a page, an address or a component. */
export type LinkChoice = Pick<Action, 'type' | 'pageid' | 'weburl' | 'compid'>;

/**
 * The keys are the action types themselves, so the value of the open tab can index `areas` and
 * `savers` directly. A new type needs an entry here and in both tables.
 */
const linkTypes = { pagelink: 'Page', weblink: 'Web address', complink: 'Component' };
type LinkType = keyof typeof linkTypes;
type Answer = LinkChoice | 'remove' | 'pick';

/** Asks where a link leads, beginning at the type and the target that it has. The tab that is open gives the type. */
export async function openPageLinkDialog(
  editor: EditorController,
  present: LinkChoice,
  pickKind: 'internallink' | 'internalmultilink',
): Promise<LinkChoice | 'remove' | undefined> {
  const target = editor.getComponentByLid(present.compid ?? '');
  const pages = new TreeChoice('Pages', QZ_PagePool.getMap(), present.pageid);
  // The tree knows components by layer id and the link by `lid`, so the target is looked up first.
  // If it is not on a loaded page, nothing is preselected.
  const components = new TreeChoice('Components', withoutGroups(editor.loadedPages.flatMap(layersOf)), target ? layerId(target) : '');
  // The cast relies on the caller: `present.type` has to be one of the three link types, since the
  // first drawing already looks up its area.
  let currentLinkType = present.type as LinkType;
  let address = present.weburl ?? '';

  // Typing only stores the text, and no redraw is needed. After a change of tab the field is drawn
  // again from `address`, so the text comes back.
  const type = ({ currentTarget }: Event) => {
    address = (currentTarget as HTMLInputElement).value;
  };
  const areas: Record<LinkType, (dialog: Dialog<Answer>) => unknown> = {
    pagelink: () => pages.content('Search pages'),
    weblink: () =>
      html`<label class="qz-label">
        Web URL<span class="qz-field is-large"><input autofocus placeholder="https://" spellcheck="false" .value=${address} @input=${type} /></span>
      </label>`,
    complink: (dialog) =>
      components.content(
        'Component name',
        pickButton(() => dialog.close('pick')),
      ),
  };
  // A saver closes the dialog only with a valid answer. Otherwise it shows a message and the
  // dialog stays open with what was entered.
  const savers: Record<LinkType, (dialog: Dialog<Answer>) => unknown> = {
    pagelink(dialog) {
      const page = pages.chosen?.page;
      if (!page) return alert('No page selected');
      return page.folder ? display_ActionIndicator('Cannot select folder') : dialog.close({ type: 'pagelink', pageid: page.eid });
    },
    weblink(dialog) {
      const weburl = address.trim();
      if (!weburl) return alert('Web URL cannot be empty');
      // `webAddress` serves as a test here. What is saved is the trimmed text as the user typed
      // it.
      return webAddress(weburl) ? dialog.close({ type: 'weblink', weburl }) : alert('Only http and https addresses can be linked');
    },
    complink(dialog) {
      if (components.chosen) return dialog.close(linkTo(components.chosen.owner));
      return alert(components.search.trim() ? 'No comp selected' : 'Name cannot be empty');
    },
  };

  const answer = await openDialog<Answer>({
    title: 'Link to',
    width: 440,
    body(dialog) {
      const write = (next: LinkType) => {
        currentLinkType = next;
        dialog.redraw();
      };
      return html`<div class="interact-link">${tabs('Type of link', { value: currentLinkType, write }, linkTypes, areas[currentLinkType](dialog))}</div>`;
    },
    footer(dialog) {
      const remove = html`<button class="qz-btn is-large interact-remove" @click=${() => dialog.close('remove')}>Remove link</button>`;
      return html`${present.pageid || present.weburl || present.compid ? remove : nothing}
        <button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" @click=${() => savers[currentLinkType](dialog)}>Save</button>`;
    },
  });
  // Cancel gives undefined and 'remove' is passed on as it is, so only 'pick' needs a second step.
  if (answer !== 'pick') return answer;
  const picked = await editor.pickComponent(pickKind);
  return picked ? linkTo(picked) : undefined;
}

/** A component without a link id takes its `cid` for one, so that co-editors find it without being told. */
function linkTo(target: Owner): LinkChoice | undefined {
  if (isGroup(target)) return undefined;
  // An id that is there stays, because other links may already name it. An empty one counts as
  // missing and is replaced too.
  target.lid ||= target.cid;
  return { type: 'complink', compid: target.lid };
}

/**
 * Groups give way to what they hold, at any depth: A, G(B, H(C)) becomes A, B, C. A group with no
 * children disappears.
 */
const withoutGroups = (layers: Layer[]): Layer[] => layers.flatMap((layer) => (layer.children ? withoutGroups(layer.children) : layer));
