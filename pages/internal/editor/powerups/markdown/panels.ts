/*
 * Draws the tools around a markdown component: a settings panel, a quick toolbar, and the toolbar
 * that takes its place while the component has a writing surface. The panel and the quick toolbar
 * share `colorsOf` and `isOffered`, so they offer the same colour and the same parts. Formatting
 * goes to the tiptap editor of the surface, while the switch of views, media and help go to the
 * component itself.
 */
import { html } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { toggleButton, toolButton } from '#common/widgets/controls.ts';
import type { Settings } from '../../components/base/Settings.ts';
import type { AnyPart } from '../../components/base/SettingsPart.ts';
import { QZ_FontSettings2 } from '../../components/settingparts/QZ_FontSettings2.ts';
import { colorRows, colorTools, documentColor, IllustratedToolbar, PowerUpPanel } from '../base/PowerUpToolbar.ts';
import type { QZ_Markdown2_ID } from './QZ_Markdown2_ID.ts';
import type { WrittenView } from './WrittenView.ts';

const colorsOf = (panel: Settings<QZ_Markdown2_ID>) => {
  // `Object.assign` writes through the property, so a setter on the component would run, and it
  // hands back the component.
  const assign = (markdown: QZ_Markdown2_ID, fontColor: string) => Object.assign(markdown, { fontColor });
  return [['Text colour', 'letter-t', documentColor(panel, ({ fontColor }) => fontColor, assign)]] as const;
};

/** The text has a size of its own for each of its parts, so a family and the padding are all that is offered. */
const isOffered = (part: AnyPart) => part instanceof QZ_FontSettings2 || part.isNeeded;

export class QZ_Markdown2_IDSettings extends PowerUpPanel<QZ_Markdown2_ID> {
  protected override shows = isOffered;

  override controls() {
    return colorRows(colorsOf(this));
  }
}

export class QZ_Markdown2_IDQuickSettings extends IllustratedToolbar<QZ_Markdown2_ID> {
  protected override shows = isOffered;

  override controls() {
    const [markdown] = this.components;
    return [...colorTools(colorsOf(this)), markdown && viewSwitch(markdown)];
  }

  /**
   * What the base class puts here wins. The writing tools come only where that is null or
   * undefined and the first component has a surface.
   */
  protected override get takeover(): unknown {
    const [markdown] = this.components;
    return super.takeover ?? (markdown?.surface ? writingTools(markdown) : undefined);
  }
}

function viewSwitch(markdown: QZ_Markdown2_ID): unknown {
  // The label and the icon name the view that a press leads to, not the one that is open.
  const label = markdown.wysiwygMode ? 'Goto: Markdown edit' : 'Goto: WYSIWYG edit';
  return toolButton(label, markdown.wysiwygMode ? 'markdown' : 'typography', () => markdown.toggleWysiwygMode());
}

/** The tools for a user who writes. Pressing them leaves the focus, and with it the selection, in the text. */
function writingTools(markdown: QZ_Markdown2_ID): unknown {
  // The mode alone is not enough: the surface may be absent or be one without an `editor`. The
  // cast to `WrittenView` below rests on this check.
  const isWritten = markdown.wysiwygMode && markdown.surface && 'editor' in markdown.surface;
  return html`<div class="editor-text-toolbar written-tools" @mousedown=${(event: Event) => event.preventDefault()}>
    ${isWritten ? formatTools(markdown.surface as WrittenView) : ''}
    ${toolButton('Picture, video or sound', 'photo', () => void markdown.openMediaLibrary())}
    <i class="qz-split"></i>
    ${viewSwitch(markdown)}${toolButton('Markdown help', 'help', () => void markdown.openMarkdownHelpDialog())}
  </div>`;
}

/**
 * `chooseType` and `askLink` are taken off the view and called without it, so they must not depend
 * on `this`.
 */
function formatTools({ editor, chooseType, askLink }: WrittenView): unknown {
  const toggle = (label: string, name: IconName, mark: string) => {
    // `focus` and the mark run in one chain, so they make one change. `isActive` below is read
    // while drawing, so the buttons show the state of the last drawing.
    const write = () => editor.chain().focus().toggleMark(mark).run();
    return toggleButton(label, { value: editor.isActive(mark), write }, name);
  };
  return html`<button class="qz-btn" aria-label="Block Type" aria-haspopup="menu" @click=${({ currentTarget }: Event) => chooseType(currentTarget as HTMLElement)}>
      ${icon('pilcrow')}Turn into
    </button>
    ${toggle('Bold', 'bold', 'bold')}${toggle('Italic', 'italic', 'italic')}${toggle('Strikethrough', 'strikethrough', 'strike')}
    ${toggle('Code', 'code', 'code')}${toggleButton('Link', { value: editor.isActive('link'), write: () => void askLink() }, 'link')}`;
}
