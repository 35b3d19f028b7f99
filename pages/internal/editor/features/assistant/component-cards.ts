import { cutText } from '#contract/cut-text.ts';
import './hands.css';
import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { toggleButton } from '#common/widgets/controls.ts';
import type { Card } from '#subjects/assistant/Conversation.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { displayTitleOf, kindTitleOf, layerIcon, writtenText } from '../../components/base/layers.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { AssistantController } from './AssistantController.ts';

/** The scale below which nobody can read a note. */
const readable = 0.5;

/** A place in the project that an answer leads to. */
export interface ComponentReference {
  readonly cid: string;
  readonly label?: string | undefined;
  readonly type?: string | undefined;
}

/** Cards that lead to what Veka has made or found. Only what it has made last can be rated. */
export class ComponentCards {
  private rated: Card | undefined;
  private readonly ratings = new Map<string, number>();

  constructor(
    private readonly assistant: AssistantController,
    /** The part of the window in which the user has asked for what they rate. */
    private readonly surface = 'veka',
    private readonly isFinal = false,
  ) {}

  /** Adds a card for what a turn has made. The thumbs report to the service, which a file of this machine has not. */
  appendPlacedLinkPill(made: readonly ComponentReference[]): void {
    const placed = made.filter(({ cid }) => cid);
    if (placed.length === 0 || qz_main.FILEMODE) return;
    this.rated = this.assistant.conversation.addCard(
      (card) =>
        html`<div class="hands-cards">${placed.map((each, index) => this.linkCard(each, index === 0 && this.rated === card))}</div>`,
    );
    this.assistant.redraw();
  }

  /** Adds buttons that lead to what an answer is about. `lead` says what they are. */
  appendCompLocateChips(found: readonly ComponentReference[], lead = ''): void {
    const chips = found.filter(({ cid }) => cid);
    if (chips.length === 0) return;
    const chip = (pointer: ComponentReference) => {
      const { label, picture } = this.look(pointer);
      return html`<button class="qzVekaCompLocateChip" data-cid=${pointer.cid} @click=${() => goTo(this.assistant.editor, pointer.cid)}>
        ${picture}<span class="qz-clip">${label}</span>
      </button>`;
    };
    const title = lead && html`<span class="qz-quiet">${lead}</span>`;
    this.assistant.conversation.addCard(() => html`<div class="hands-cards is-chips">${title}${chips.map(chip)}</div>`);
  }

  /** Leads to something that was made. */
  linkCard(pointer: ComponentReference, canRate: boolean): TemplateResult {
    const { cid } = pointer;
    const { label, picture } = this.look(pointer);
    const rating = this.ratings.get(cid) ?? 0;
    const rate = (value: number) => (isOn: boolean) => {
      this.ratings.set(cid, isOn ? value : 0);
      if (isOn) sendCompFeedback(cid, pointer.type ?? '', this.surface, value);
      this.assistant.redraw();
    };
    const thumb = (label: string, value: 1 | -1, name: IconName) => {
      if (this.isFinal && rating === -value) return nothing;
      return toggleButton(label, { value: rating === value, write: (isOn) => (this.isFinal && rating) || rate(value)(isOn) }, name);
    };
    return html`<div class="qzVekaCompLinkCard" data-cid=${cid}>
      <button class="qz-jump" @click=${() => goTo(this.assistant.editor, cid)}>
        ${picture}<span class="qz-clip qz-grow qzVekaCompLinkCardLabel">${label}</span>${icon('arrow-up-right')}
      </button>
      ${
        canRate
          ? html`<span class="qzVekaCompLinkCardRate">
              ${thumb('Good', 1, 'thumb-up')}${thumb('Not good', -1, 'thumb-down')}
            </span>`
          : nothing
      }
    </div>`;
  }

  /** The component's present name and picture: it may find its title late. */
  private look({ cid, label }: ComponentReference): { readonly label: string; readonly picture: TemplateResult } {
    const component = findIn(this.assistant.editor, cid)?.component;
    return {
      label: component ? _friendlyCompLabel(component, label) : label || 'View on board',
      picture: icon(component ? layerIcon(component) : 'frame'),
    };
  }
}

/** The name of a component for the user. One that has neither a title nor words may have been given a name with what was asked for. */
export const _friendlyCompLabel = (component: QZ_Component, given = ''): string =>
  displayTitleOf(component) || cutText(writtenText(component).trim().split('\n')[0] ?? '', 60) || given || kindTitleOf(component);

function sendCompFeedback(cid: string, comptype: string, surface: string, rating: number): void {
  const boardid = qz_main.editorController?.projectObj?.id ?? '';
  const checked = /^\w+$/.test(comptype) ? comptype : '';
  qz_main.rtc?.socket?.emit('qz-ai-mindcove-feedback', { boardid, cid, comptype: checked, surface, rating: rating > 0 ? 1 : -1 });
}

/** The view goes to something on any page, near enough to read it. */
export async function goTo(editor: EditorController, cid: string): Promise<void> {
  const found = findIn(editor, cid);
  if (!found) {
    display_ActionIndicator('This is no longer there.');
    return;
  }
  if (found.page !== editor.page) await editor.viewPage(found.page);
  if (found.page !== editor.page) return;
  if (editor.SCALE < readable) {
    editor.zoomTo(1);
    editor.showAll([found.component]);
  } else editor.scrollToComponent(found.component);
  if (editor.isEditing) editor.selectItems([found.component]);
}

function findIn(editor: EditorController, cid: string) {
  for (const page of new Set([editor.page, ...QZ_PagePool.getPages().data])) {
    const component = page?.getComponentByCID(cid);
    if (page && component) return { page, component };
  }
  return undefined;
}
