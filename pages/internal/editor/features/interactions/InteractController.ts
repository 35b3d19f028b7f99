/*
 * Adds, changes and deletes the actions and effects of components and groups, and the links of
 * list items. An edit that needs a target or a link first asks for it in a dialog; the answer then
 * goes through saveInteract or setItemLink to change, which checks that editing is still possible
 * and redraws the panels. Since a dialog can stay open for long, an action is found again by its
 * id in the stored list when it is saved, so the object a caller passes in may be out of date.
 */
import './interactions.css';
import { guidGenerator } from '#common/utils/ids.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { hasItems } from '../../components/base/items.ts';
import { getCompText, layerName } from '../../components/base/layers.ts';
import {
  type Action,
  type ActionSource,
  type ActionType,
  actionsOf,
  actionTarget,
  type Effect,
  type EffectType,
  type EventId,
  effectsOf,
  setActions,
  targetFields,
} from '../../model/interactions.ts';
import { isGroup, isPresent, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { actionlisting, effectlisting } from './catalogues.ts';
import { chooseTarget } from './choose-target.ts';
import { itemListing, targetListing } from './item-listing.ts';
import { type LinkChoice, openPageLinkDialog } from './link-dialog.ts';
import { eventListing } from './listing.ts';
import { pageLink } from './page-link.ts';

/** The actions of one event. */
export interface EventActions extends ActionSource {
  readonly event: EventId;
}

/** Builds the lists of actions, `qz_main.interactController`. Every change is one undo step that co-editors hear of. */
export class InteractController {
  /** The id of the effect whose values are open in the listing. */
  selectedEffect = '';
  /** The item of each list whose actions show in the panel. */
  readonly selectedItems = new WeakMap<Owner, string>();

  constructor(readonly editor: EditorController) {}

  /** The content of the link section. */
  listInteractions(owner: Owner): unknown {
    if (isGroup(owner)) return eventListing(this, { owner });
    return hasItems(owner) ? itemListing(this, owner) : targetListing(this, owner);
  }

  /** Shows where a click leads, and leads it elsewhere. */
  pageLink(owner: Owner): unknown {
    return pageLink(this, owner);
  }

  /** A click leads to this page, in the place of another one; with nothing, to none. */
  leadTo(source: ActionSource, pageid?: string): void {
    // The event comes after the spread, so the click is what counts even if the source carries an
    // event of its own.
    this.saveInteract({ ...source, event: 'qz_event_mouseclick' }, (actions) => {
      const at = actions.findIndex(({ type }) => type === 'pagelink');
      // Without a link, findIndex gives -1, which no index equals, so the list keeps its actions.
      if (!pageid) return actions.filter((_, index) => index !== at);
      // An existing link keeps its id, so whatever refers to it still finds it; type and pageid
      // come last to win over the old values.
      const link: Action = { ...(actions[at] ?? { id: guidGenerator() }), type: 'pagelink', pageid };
      // The new link takes the old one's position: a web link followed by a link to page A becomes
      // the same web link followed by a link to page B.
      return at < 0 ? [...actions, link] : actions.with(at, link);
    });
  }

  /** Nothing for an action whose target is gone, or that another version has made. */
  displayName(action: Action): string | undefined {
    const { editor } = this;
    // The type comes from saved data and may be missing from the catalogue; hasOwn also keeps out
    // inherited names such as "constructor".
    const verb = Object.hasOwn(actionlisting, action.type) && actionlisting[action.type].verb;
    if (!verb) return undefined;
    if (action.type === 'weblink') return verb + action.weburl;
    if (action.type === 'pagelink') return verb + (QZ_PagePool.getPage(action.pageid ?? '')?.pageName ?? 'Not Found');
    if (action.type === 'complink') {
      const component = editor.getComponentByLid(action.compid ?? '');
      return verb + (component ? getCompText(component) : 'Not Found');
    }
    // A lost page or component reads "Not Found" above, but here a lost target gives undefined,
    // which saveInteract takes as the sign that the action is no longer available. A lost
    // replacement merely drops the "with" part.
    const target = actionTarget(action, editor.loadedPages);
    const replacement = actionTarget(action, editor.loadedPages, 'replace');
    return target ? verb + layerName(target) + (replacement ? ` with ${layerName(replacement)}` : '') : undefined;
  }

  /** What this action lets appear, though it is never out of view. */
  inViewTooSoon(action: Action): Owner | undefined {
    if (action.type !== 'showcomp' && action.type !== 'replacecomp') return undefined;
    // With a replacement it is the second component that appears, so that one is examined and not
    // the target.
    const target = actionTarget(action, this.editor.loadedPages, action.type === 'showcomp' ? 'target' : 'replace');
    const isInView = target && (isGroup(target) ? !target.manager.isHidden(target.GROUPID) : target.isShown);
    return isInView ? target : undefined;
  }

  async addAction(slot: EventActions, type: ActionType): Promise<void> {
    // A new action has nothing to remove, so "remove" counts like a cancelled dialog.
    const aim = await this.askTarget({ type });
    if (aim && aim !== 'remove') this.saveInteract(slot, (actions) => [...actions, { id: guidGenerator(), ...aim }]);
  }

  /** Another target; the id and the effects stay. */
  async editAction(slot: EventActions, action: Action): Promise<void> {
    // The answer replaces the whole action, so a page link that becomes a web link keeps no
    // pageid. For a component target it brings an empty effects list, which is why the stored
    // effects are spread after it.
    const aim = await this.askTarget(action);
    if (aim === 'remove') this.deleteAction(slot, action);
    else if (aim) this.changeAction(slot, action, ({ id, effects }) => ({ id, ...aim, ...(effects && { effects }) }));
  }

  deleteAction(slot: EventActions, { id }: Action): void {
    this.saveInteract(slot, (actions) => actions.filter((action) => action.id !== id));
  }

  async addEffect(slot: EventActions, action: Action, type: EffectType): Promise<void> {
    if (effectsOf(action).some((effect) => effect.type === type)) return alert('Effect already added');
    // The catalogue's own values are added to the common ones: a new slideout has delay 0,
    // duration 200, direction "right" and initialPos 100.
    const effect = { id: guidGenerator(), type, delay: 0, duration: 200, ...effectlisting[type].own };
    this.changeEffects(slot, action, (effects) => [...effects, effect]);
  }

  editEffect(slot: EventActions, action: Action, { id }: Effect, values: Partial<Effect>): void {
    this.changeEffects(slot, action, (effects) => effects.map((effect) => (effect.id === id ? { ...effect, ...values } : effect)));
  }

  async deleteEffect(slot: EventActions, action: Action, { id }: Effect): Promise<void> {
    if (!(await confirm('Delete this effect item?', { action: 'Delete', danger: true }))) return;
    this.changeEffects(slot, action, (effects) => effects.filter((effect) => effect.id !== id));
  }

  /** Asks where an item of a list leads. */
  async linkItem(list: List, index: number, present: LinkChoice | undefined): Promise<void> {
    const link = await openPageLinkDialog(this.editor, present ?? { type: 'pagelink' }, 'internalmultilink');
    // A cancelled dialog gives undefined and changes nothing, while "remove" becomes the empty
    // text.
    if (link) this.setItemLink(list, index, link === 'remove' ? '' : this.linkText(link));
  }

  /** The empty text deletes it. */
  setItemLink(list: List, index: number, text: string): void {
    this.change(list, () => {
      // Taking the key out leaves the other items under their own numbers: deleting index 0 from
      // links at 0 and 2 leaves the one at 2. The stored object is replaced, not changed in place.
      const { [index]: _, ...others } = list.linkArray;
      // Spreading the empty text adds nothing, so deleting a link leaves pageSetLink as it was.
      Object.assign(list, { linkArray: text ? { ...others, [index]: text } : others, ...(text && { pageSetLink: true }) });
    });
  }

  /** Changes an owner, unless the user has lost the right to edit while a dialog was open, or a co-editor has deleted the owner. */
  change(owner: Owner, assign: () => void): void {
    if (!this.editor.isEditing || this.editor.pageEditorLocked || !isPresent(owner)) return;
    this.editor.stopEditingText();
    QZ_ChangeManager.edit([owner], assign);
    this.redraw();
  }

  redraw(): void {
    this.editor.updateFullSettings();
    this.editor.updateQuickSettings();
  }

  /** `next` gets the list as it is now: a co-editor may have added to it meanwhile. */
  private saveInteract(slot: EventActions, next: (actions: Action[]) => Action[]): void {
    // Types without effects count as available even when their page is gone, and so do types the
    // catalogue doesn't know. An action that fails this test stays in the list of its event, but
    // its id leaves allactions.
    const isAvailable = (action: Action) => !actionlisting[action.type]?.haseffects || this.displayName(action) !== undefined;
    // The list is read inside the callback, after the checks in change, and not when the dialog
    // was opened.
    this.change(slot.owner, () => setActions(slot, slot.event, next(actionsOf(slot, slot.event)), isAvailable));
  }

  /**
   * If the action has been deleted meanwhile, no id matches and it isn't brought back.
   */
  private changeAction(slot: EventActions, { id }: Action, next: (action: Action) => Action): void {
    this.saveInteract(slot, (actions) => actions.map((action) => (action.id === id ? next(action) : action)));
  }

  private changeEffects(slot: EventActions, action: Action, next: (effects: Effect[]) => Effect[]): void {
    this.changeAction(slot, action, (present) => ({ ...present, effects: next(effectsOf(present)) }));
  }

  /**
   * Gives the new action without an id, "remove" from the link dialog, or undefined when the user
   * cancels.
   */
  private async askTarget(present: Omit<Action, 'id'>): Promise<Omit<Action, 'id'> | 'remove' | undefined> {
    const { editor } = this;
    const { type } = present;
    if (!actionlisting[type].haseffects) return openPageLinkDialog(editor, present, 'internallink');
    // A new action has no id yet, so one is filled in to make the argument complete; an action
    // being edited overrides it with its own.
    const now = (role: 'target' | 'replace') => actionTarget({ id: '', ...present }, editor.loadedPages, role);
    const target = await chooseTarget(editor, actionlisting[type].name, now('target'));
    if (!target) return undefined;
    if (type !== 'replacecomp') return { type, ...targetFields(target), effects: [] };
    const replacement = await chooseTarget(editor, `Replace ${layerName(target)} with`, now('replace'));
    // Cancelling the second question discards the first answer too, so no replacement is saved
    // with half of its targets.
    return replacement && { type, ...targetFields(target), ...targetFields(replacement, 'replace'), effects: [] };
  }

  /**
   * Writes the text form in which list items store their links, such as "onclick:--:page:--:"
   * followed by the page id.
   */
  linkText({ type, pageid, weburl, compid = '' }: LinkChoice): string {
    if (type === 'pagelink') return `onclick:--:page:--:${pageid}`;
    if (type === 'weblink') return `onclick:--:web:--:${weburl}`;
    const component = this.editor.getComponentByLid(compid);
    // Separators within the component's text become spaces, so that "a:--:b" is stored as "a b"
    // and can't be mistaken for parts of the link.
    const name = component && getCompText(component).replace(/:--:|\|--::--\|/g, ' ');
    return `onclick:--:internal:--:${compid}${name ? `|--::--|${name}` : ''}`;
  }
}

/**
 * The keys are item indexes as text, and items without a link have no key.
 */
type List = QZ_Component & { readonly linkArray: Readonly<Record<string, string>> };

declare global {
  interface QZ_Main {
    interactController?: InteractController;
  }
}
