/*
 * Builds the controls for storyboards: a panel with settings, and a toolbar that also has actions
 * for selected frames. Both work on `components`. Theme and card settings are written through
 * property helpers, while actions call the first storyboard and are mostly left out when there is
 * a second one. The toolbar also adds the cast and the picture style of the board to the requests
 * it sends.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { switchBox } from '#common/widgets/controls.ts';
import { brandGuideInWords, wholeCast } from '#contract/powerups/storyboard/looks.ts';
import type { StoryboardSettings } from '#contract/powerups/storyboard.ts';
import { choice, dropDown, toggleButton, toolButton } from '../../components/base/kind.ts';
import { documentProperty, IllustratedToolbar, menuTool, PowerUpPanel } from '../base/PowerUpToolbar.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';
import { type StoryboardSection, sections } from './sections.ts';

const cardSizes = { small: 'Small cards', medium: 'Medium cards', large: 'Large cards' };

export class QZ_StoryBoard_IDSettings extends PowerUpPanel<QZ_StoryBoard_ID> {
  override controls() {
    // A value in `other` means that there are several storyboards. The import is then left out,
    // because it would open for the first one alone.
    const [storyboard, other] = this.components;
    const load = html`<button class="qz-btn is-wide" @click=${() => storyboard?.openImport()}>${icon('file-import')}Import script</button>`;
    return [
      choice('Theme', this.property('storyboardTheme'), { light: 'Light', dark: 'Dark' }, { width: 'wide' }),
      dropDown('Cards', this.cards('frameSize', 'medium'), cardSizes, { width: 'wide' }),
      switchBox('Show fields', this.cards('showMetadata', true), { width: 'wide' }),
      other ? '' : load,
    ];
  }

  /** How all frames show: it is a part of the document. */
  private cards<Name extends 'frameSize' | 'showMetadata'>(name: Name, usual: NonNullable<StoryboardSettings[Name]>) {
    // The usual value steps in only for null or undefined, so a stored false for `showMetadata`
    // stays false. A write sends just the one setting that changed.
    return documentProperty(
      this,
      ({ document }: QZ_StoryBoard_ID) => document?.settings[name] ?? usual,
      (storyboard, value) => storyboard.change('setcards', { [name]: value }),
    );
  }
}

export class QZ_StoryBoard_IDQuickSettings extends IllustratedToolbar<QZ_StoryBoard_ID> {
  /** Whether the pictures of a new story follow the brand guide. */
  private hasGuide = true;

  protected override promptOptions(): unknown {
    // The choice is a plain field of this toolbar and no part of the document, so the toolbar has
    // to be told to draw itself again.
    const write = (hasGuide: boolean) => {
      this.hasGuide = hasGuide;
      this.renderNow();
    };
    const guide = this.canIllustrate ? toggleButton('Apply the brand guide', { value: this.hasGuide, write }, 'palette') : '';
    return [super.promptOptions(), guide];
  }

  protected override requestFields(userPrompt: string, isConversion: boolean): object {
    // A conversion gets no board, and `known` is then undefined, which adds nothing when it is
    // spread.
    const board = isConversion ? undefined : this.components[0]?.document;
    // With the guide switched off, the spread of false adds no `pictureStyle`, but the cast still
    // goes along. These fields come after those of the base class and win over equal names.
    const known = board && { cast: wholeCast(board), ...(this.hasGuide && { pictureStyle: brandGuideInWords(board) }) };
    return { ...super.requestFields(userPrompt, isConversion), ...known };
  }

  override controls() {
    const { value, write } = this.property('storyboardTheme');
    // The button knows only on and off: 'dark' is on and any other value is off, and a click
    // writes 'dark' or 'light' back.
    const theme = { value: value === 'dark', write: (isDark: boolean) => write(isDark ? 'dark' : 'light') };
    const [storyboard, other] = this.components;
    const names = Object.keys(sections) as StoryboardSection[];
    const items = names.map((section) => ({ label: sections[section], run: () => storyboard?.openSettings(section) }));
    return [
      toggleButton('Dark theme', theme, 'moon'),
      other ? '' : menuTool('Storyboard settings', 'settings', items),
      other || !storyboard ? '' : toolButton('Import script', 'file-import', () => void storyboard.openImport()),
      ...this.frameSection(),
    ];
  }

  /** The buttons for the selected frames. */
  private frameSection(): unknown[] {
    const [storyboard] = this.components;
    // Only the frames of the first storyboard count. One selected frame gives 'Open frame' and
    // 'Delete frame', three give 'Delete 3 frames' alone, and none gives no buttons.
    const ids = storyboard?.selectedFrames.map(({ id }) => id) ?? [];
    const [id, other] = ids;
    if (!storyboard || !id) return [];
    return [
      other ? '' : toolButton('Open frame', 'eye', () => storyboard.openFrame(id)),
      toolButton(other ? `Delete ${ids.length} frames` : 'Delete frame', 'trash', () => storyboard.deleteFrames(ids)),
    ];
  }
}
