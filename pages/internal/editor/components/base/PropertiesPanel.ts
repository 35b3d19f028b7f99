import './panels.css';
import { html, render, type TemplateResult } from 'lit';
import { cache } from 'lit/directives/cache.js';
import { icon } from '#common/icons.ts';
import { panelSection, toggleButton, toolButton } from '#common/widgets/controls.ts';
import { alignRow } from '#stage/align-row.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { isGroup, isLocked, type Owner, setLocked } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { panelParts } from '../settingparts/index.ts';
import { QZ_LinkSettings } from '../settingparts/QZ_LinkSettings.ts';
import { QZ_TransformSettings } from '../settingparts/QZ_TransformSettings.ts';
import { kindTitleOf, layerName } from './layers.ts';
import { libraryButton } from './library-frame.ts';
import { Panel } from './Panel.ts';
import type { AnyPart } from './SettingsPart.ts';
import { isOpen } from './sections.ts';

/** What the panels of an editor are drawn in, one at a time. Kinds have most sections in common: those stay, and only their values change. */
interface Ground {
  readonly element: HTMLElement;
  readonly place: HTMLElement;
  /** The panel that fills it. */
  panel: unknown;
  scrollTop: number;
}

const grounds = new WeakMap<EditorController, Ground>();

/** The full panel: place and size, the kind's own controls, then a section for each aspect that the selected components have. */
export class PropertiesPanel<C extends QZ_Component = QZ_Component> extends Panel<C> {
  readonly parts: readonly AnyPart[] = panelParts.map((Part) => new Part(this as never));
  private readonly transformSettings = new QZ_TransformSettings(this);
  private readonly linkSettings = new QZ_LinkSettings(this as never);
  private readonly ground: Ground;

  constructor(editor: EditorController) {
    const ground = grounds.get(editor) ?? makeGround();
    super(editor, ground.element);
    this.ground = ground;
    grounds.set(editor, ground);
  }

  /** The name of the kind in plain words, or how much is selected. */
  protected get title(): string {
    const [item, other] = this.items;
    if (!item || other) return `${this.items.length} elements`;
    return isGroup(item) ? layerName(item) : kindTitleOf(item);
  }

  /** Further sections of the kind's own, each a `section`; they follow its `controls`. */
  protected sections(): unknown[] {
    return [];
  }

  protected section(title: string, controls: unknown[]): TemplateResult {
    return panelSection(
      title,
      isOpen(this.editor, `${this.NAME} ${title}`),
      controls.map((control) => control || ''),
    );
  }

  override show(items: readonly Owner[]): void {
    const { element, ground } = this;
    if (!element.isConnected) ground.scrollTop = 0;
    ground.panel = this;
    super.show(items);
    const top = this.editor.settingsScrollPos.get(this.scrollName) ?? 0;
    if (top === ground.scrollTop) return;
    ground.scrollTop = top;
    // The window puts the panel into its side only with its next drawing.
    queueMicrotask(() => requestAnimationFrame(() => element.querySelector('.qz-scroll')?.scrollTo({ top })));
  }

  private get scrollName(): string {
    const [item, other] = this.items;
    return item && !other && !isGroup(item) ? item.NAME : 'global';
  }

  private readonly keepScroll = ({ currentTarget }: Event): void => {
    this.ground.scrollTop = (currentTarget as Element).scrollTop;
    this.editor.settingsScrollPos.set(this.scrollName, this.ground.scrollTop);
  };

  /** Place and size alone, which is all that a drag changes. */
  renderPlace(): void {
    render(this.transformSettings.content, this.ground.place);
  }

  override renderNow(): void {
    // Something that it waited for has come, and another kind is selected by now.
    if (this.ground.panel !== this) return;
    this.renderPlace();
    const { editor } = this;
    const toggleLabel = editor.toggleSettingSectionState ? 'Close all sections' : 'Open all sections';
    const isAllLocked = this.items.every(isLocked);
    const own = this.content;
    const lead = this.linkSettings.lead();
    render(
      html`<header class="qz-side-head">
          <h2 class="qz-heading qz-grow qz-clip" title=${this.title}>${this.title}</h2>
          ${this.components.length > 0 ? toggleButton('Mark as annotation', this.property('ANNOTATION'), 'note') : ''}
          ${this.items.length === 1 ? libraryButton(editor, this.components[0]) : ''}
          ${editor.hasFeature('exportController') && !qz_main.SUGGESTMODE ? toolButton('Export selected', 'download', this.exportSelected) : ''}
          ${toggleButton('Lock', { value: isAllLocked, write: this.lock }, isAllLocked ? 'lock' : 'lock-open')}
          ${toggleButton('Quick toolbar', { value: editor.showQuickSettings, write: () => editor.toggleQuickSettings() }, 'layout-navbar')}
          <button class="qz-tool" aria-label=${toggleLabel} @click=${() => editor.toggleSettingSections()}>
            ${icon(editor.toggleSettingSectionState ? 'chevrons-up' : 'chevrons-down')}
          </button>
        </header>
        <div class="qz-scroll" @scroll=${this.keepScroll}>
          ${this.items.length > 1 ? alignRow(editor.editManager, this.items.length) : ''}${this.ground.place}
          ${lead ? html`<div class="qz-section-body">${lead}</div>` : ''}
          ${own.length > 0 ? panelSection('Options', isOpen(editor, this.NAME), own, { id: this.eid }) : ''}
          ${this.sections()}
          ${this.parts.map((part) => cache(this.shows(part) ? part.section() : ''))}
        </div>`,
      this.element,
    );
  }

  private readonly exportSelected = async (): Promise<void> => (await this.editor.use('exportController'))?.exportSelection();

  private readonly lock = (locks: boolean): void => QZ_ChangeManager.edit(this.items, (item) => setLocked(item, locks));
}

function makeGround(): Ground {
  const make = (className: string) => Object.assign(document.createElement('div'), { className });
  return { element: make('editor-settings'), place: make('qz-section-body'), panel: undefined, scrollTop: 0 };
}
