import { openMenu } from '../../../common/widgets/menu.ts';
import { convertItem } from '../base/converting.ts';
import type { Generated, GeneratingToolbar } from '../base/GeneratingToolbar.ts';
import { html } from '../base/kind.ts';
import { SettingsPart } from '../base/SettingsPart.ts';
import { QZ_AITextSettings } from './QZ_AITextSettings.ts';

/** The sparkles of a quick toolbar that is switched off: it shows for the prompt and the answer alone. */
export class QZ_AISettings extends SettingsPart<Pick<Generated, 'generating'>> {
  override readonly title = 'AI';
  override readonly icon = 'sparkles';
  override readonly needs = 'generating';

  override get isNeeded() {
    return !qz_main.FILEMODE && !this.editor.showQuickSettings && this.components[0]?.generating !== undefined;
  }

  override controls() {
    const { noun, onlyCreates } = this.components[0]?.generating ?? {};
    const ask = (type: 'createai' | 'modifyai') => () => {
      const { editor, components } = this;
      // The last answer has closed it.
      if (!editor.lastQuickSetting) editor.openSetting(this.settingsHolder.items ?? components);
      (editor.lastQuickSetting as GeneratingToolbar<Generated> | null)?.ask({ type });
    };
    const conversion = convertItem(this.editor, this.settingsHolder.items ?? this.components);
    const convert = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, conversion?.items ?? [], { search: conversion?.search });
    return [
      html`<button class="qz-btn is-wide" @click=${ask('createai')}>Generate new ${noun}</button>`,
      !onlyCreates && html`<button class="qz-btn is-wide" @click=${ask('modifyai')}>Modify current ${noun}</button>`,
      conversion && html`<button class="qz-btn is-wide" @click=${convert}>Convert with AI…</button>`,
    ];
  }
}

/** The same for a text. */
export class QZ_AITextPanelSettings extends QZ_AITextSettings {
  override get isNeeded() {
    return !this.editor.showQuickSettings && super.isNeeded;
  }
}
