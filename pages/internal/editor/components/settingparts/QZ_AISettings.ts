/*
 * Brings the AI actions of a component into the settings panel while quick settings are switched
 * off. The `generating` data of the first component decides which buttons appear. Generating and
 * modifying are handed to the asking toolbar for the same items, conversion opens a menu, and
 * further actions run their own handlers. A variant of the text-writing part follows the same
 * switch.
 */
import { offersAI } from '#common/utils/ai.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { askingToolbar, convertItem, isUntouched } from '../base/converting.ts';
import type { Generated } from '../base/GeneratingToolbar.ts';
import { html } from '../base/kind.ts';
import { SettingsPart } from '../base/SettingsPart.ts';
import { QZ_AITextSettings } from './QZ_AITextSettings.ts';

/** The sparkles of a quick toolbar that is switched off: it shows for the prompt and the answer alone. */
export class QZ_AISettings extends SettingsPart<Pick<Generated, 'generating' | 'moreForAI'>> {
  override readonly title = 'AI';
  override readonly icon = 'sparkles';
  override readonly needs = 'generating';

  override get isNeeded() {
    // The AI is asked about one kind at a time.
    const isOneKind = new Set(this.components.map(({ NAME }) => NAME)).size === 1;
    // Looking at the first component is enough, because the check above has made sure that all
    // share one `NAME`. An empty selection gives a set of size 0, so the part stays hidden.
    return isOneKind && offersAI() && !this.editor.showQuickSettings && this.components[0]?.generating !== undefined;
  }

  override controls() {
    const { editor, components, settingsHolder } = this;
    const { generating, moreForAI = [] } = components[0] ?? {};
    const { noun, onlyCreates, onlyConverts } = generating ?? {};
    const items = settingsHolder.items ?? components;
    // The toolbar is looked up at the click, not while drawing, and nothing happens when there is
    // none.
    const ask = (type: 'createai' | 'modifyai') => () => askingToolbar(editor, items)?.ask?.({ type });
    const conversion = convertItem(editor, items);
    const convert = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, conversion?.items ?? [], { search: conversion?.search });
    // `onlyConverts` removes both of the first two buttons, while `onlyCreates` removes just the
    // second.
    return [
      !onlyConverts && html`<button class="qz-btn is-wide" @click=${ask('createai')}>Generate new ${noun}</button>`,
      !onlyCreates &&
        !onlyConverts &&
        !isUntouched(components) &&
        html`<button class="qz-btn is-wide" @click=${ask('modifyai')}>Modify current ${noun}</button>`,
      conversion && html`<button class="qz-btn is-wide" @click=${convert}>Convert with AI…</button>`,
      ...moreForAI.map(({ label, run }) => html`<button class="qz-btn is-wide" @click=${run}>${label}</button>`),
    ];
  }
}

/** "Write with AI" in the panel of a text. */
export class QZ_AITextPanelSettings extends QZ_AITextSettings {
  override get isNeeded() {
    return !this.editor.showQuickSettings && super.isNeeded;
  }
}
