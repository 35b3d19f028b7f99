/*
 * Supplies the controls around a design's stage: the toolbar, the tools for a selection, the
 * property section, the menu and the handling of pasted data. Nothing is cached here; page, stage
 * and selection are read from the design at each call, so the results fit the moment at which they
 * were rendered. Clicks lead back as named changes, through the stage or the design, and new
 * elements go through one private method that also places the focus. Without a page, the toolbar
 * and properties render nothing.
 */
import { html, nothing } from 'lit';
import {
  type changes,
  connectEnds,
  type DesignDocument,
  type DesignElement,
  type ElementOf,
  fillColor,
  pageRoom,
} from '../../../../../../contract/powerups/design.ts';
import { type IconName, icon } from '../../../../common/icons.ts';
import { colorBox, type Property, toolButton } from '../../../../common/widgets/controls.ts';
import { type MenuItem, openMenu } from '../../../../common/widgets/menu.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import type { Filling } from '../stage/StageWindow.ts';
import { newLine, newShape, newText, pastedText, type TextRole } from './adding.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** What other copies are in the clipboard: components, and things of other drawings. */
const copiesOfOthers = /^(?:<\w+copy\b|quazel-[a-z]+:)/;

/** What a design brings into the parts around its stage. */
export class DesignTools implements Filling {
  readonly label = 'Design tools';

  constructor(private readonly design: QZ_Design_ID) {}

  /**
   * Read afresh each time, because the design may have no stage; callers therefore use optional
   * chaining or return early.
   */
  private get stage(): Stage<DesignDocument> | undefined {
    return this.design.stage;
  }

  tools(): unknown {
    const { page, pictures } = this.design;
    if (!page) return nothing;
    // Text is added with the flag that starts writing at once, whereas shapes and lines just
    // return the focus to the stage.
    const text = (label: string, role: TextRole) => ({ label, run: () => this.add(newText(page, role), true) });
    const shape = (label: string, kind: string) => ({ label, run: () => this.add(newShape(page, kind)) });
    return [
      menuButton('Text', 'letter-t', () => [text('Heading', 'heading'), text('Subheading', 'subheading'), text('Body text', 'body')]),
      toolButton('Picture', 'photo', () => void pictures.pick()),
      menuButton('Shape', 'shape', () => [
        ...[shape('Rectangle', 'rect'), shape('Ellipse', 'ellipse'), shape('Triangle', 'triangle'), shape('Arrow', 'arrow')],
        'line',
        { label: 'Line', run: () => this.add(newLine(page)) },
        { label: 'Line with an arrow', run: () => this.add(newLine(page, 'arrow')) },
      ]),
      toolButton('Background', 'background', () => this.showBackground()),
      html`<i class="qz-split"></i>`,
      this.pages(),
      html`<i class="qz-split"></i>`,
    ];
  }

  selectionTools(): unknown {
    const { design, stage } = this;
    const { ids = [], parts = [] } = stage?.selection ?? {};
    // Decides whether Connect is offered; the ids of the selection are handed on unchanged when it
    // is clicked.
    const ends = design.page && connectEnds(design.page.els, ids);
    const pictures = this.selected.filter((element): element is ElementOf<'image'> => element.type === 'image');
    // Taking two entries tells one selected element from several: other is undefined only if there
    // is at most one.
    const [only, other] = this.selected;
    return [
      only?.type === 'text' && !other ? toolButton('Edit text', 'cursor-text', () => stage?.open(only.id)) : nothing,
      pictures.length > 0 && pictures.length === parts.length ? this.pictureTools(pictures) : nothing,
      ends ? toolButton('Connect', 'route', () => this.connect(ids)) : nothing,
    ];
  }

  properties(): unknown {
    const { page } = this.design;
    const { selected } = this;
    if (!page) return nothing;
    if (selected.length > 0) {
      // The first selected element in page order provides the colour shown and decides whether
      // there is a box at all. The value written goes to all selected parts.
      const color = colorOf(selected[0]);
      return color
        ? html`<div class="qz-section-body">${colorBox('Colour', this.property('color', color), { width: 'wide' })}</div>`
        : nothing;
    }
    const write = (bg: string) => this.stage?.change<typeof changes, 'setBackground'>('setBackground', { bg });
    // Trying a colour goes through the design's preview, while the final choice is made as a stage
    // change above.
    const preview = (bg: string) => this.design.preview('setBackground', { bg });
    return html`<div class="qz-section-body">
      ${colorBox('Background', { value: fillColor(page.bg) ?? '#ffffff', write, preview }, { width: 'wide' })}
      <button class="qz-btn is-wide" @click=${() => this.design.pictures.pickBackground()}>${icon('photo')}Background picture</button>
      ${
        page.bgImg
          ? html`<button class="qz-btn is-wide" @click=${() => this.design.change('setBackground', { bgImg: undefined })}>${icon('photo-off')}Remove the picture</button>`
          : nothing
      }
    </div>`;
  }

  menuItems(): MenuItem[] {
    // The items concern the page and the title, so they are left out while elements are selected.
    if (this.selected.length > 0) return [];
    return [...this.pageItems(), 'line', { label: 'Rename', run: () => this.design.titleBar.editTitle() }];
  }

  /** A field of all that is selected. While the user tries values, nothing is stored. */
  property<Value>(key: string, value: Value): Property<Value> {
    const { stage } = this;
    // Fixed when the property is made: preview and write keep addressing these parts even if the
    // selection changes before they are called.
    const ids = stage?.selection.parts.map(({ id }) => id) ?? [];
    return {
      value,
      // The first preview takes hold of the parts, and later ones reuse that hold. Trying three
      // colours thus calls hold once and show three times.
      preview: (next) =>
        (stage?.held ?? stage?.hold(ids))?.show<typeof changes, 'applyProp'>('applyProp', () => [{ ids, key, value: next }]),
      write: (next) => {
        // The hold of the preview has to end before the real change is made, so that the value is
        // applied to the document and not on top of a tried one.
        if (stage?.held) stage.letGo(false);
        stage?.change<typeof changes, 'applyProp'>('applyProp', { ids, key, value: next });
      },
    };
  }

  /** Words and pictures that were copied elsewhere. */
  paste(data: DataTransfer | null): boolean {
    // Text goes before files: if the clipboard has both, only the text is added. True is returned
    // in every case, also when nothing is added.
    const { page, pictures } = this.design;
    const text = data?.getData('text/plain').trim() ?? '';
    const files = [...(data?.files ?? [])].filter(({ type }) => type.startsWith('image/'));
    // Text such as "<xcopy" or "quazel-abc:" at the very start belongs to another kind of copy and
    // must not land on the page as words.
    if (!page || copiesOfOthers.test(text)) return true;
    if (text) this.add(pastedText(page, text));
    else if (files.length > 0) void pictures.paste(files);
    return true;
  }

  /** On top of all, or of the open group, and selected. */
  private add(element: DesignElement, isWritten = false): void {
    const { stage, design } = this;
    if (!stage) return;
    const id = design.addElement(element);
    // Writing needs the id of the stored element. If none came back, the stage gets the focus
    // instead.
    if (isWritten && id) stage.writing.start(id);
    else stage.focus();
  }

  private get selected(): readonly DesignElement[] {
    // Without a stage the set is empty, and so is the result. Filtering the page's elements gives
    // page order, not the order of selecting.
    const ids = new Set(this.stage?.selection.parts.map(({ id }) => id));
    return this.design.page?.els.filter(({ id }) => ids.has(id)) ?? [];
  }

  private pictureTools(pictures: readonly ElementOf<'image'>[]): unknown {
    const { design, stage } = this;
    const ids = pictures.map(({ id }) => id);
    const [only, other] = pictures;
    // One filled frame is enough: with one filled and one empty, the label says "Replace picture"
    // and both ids are passed on.
    const hasPicture = pictures.some(({ src }) => src);
    // Compared with undefined, since an offset of 0 is a stored crop value too.
    const isCropped = pictures.some(({ zoom, ox, oy }) => zoom !== undefined || ox !== undefined || oy !== undefined);
    return [
      toolButton(hasPicture ? 'Replace picture' : 'Choose a picture', 'photo-edit', () => void design.pictures.pick(ids)),
      only?.src && !other && only.fit !== 'contain' ? toolButton('Crop', 'crop', () => stage?.open(only.id)) : nothing,
      isCropped ? toolButton('Reset the crop', 'arrow-back-up', () => design.change('resetCrop', { ids })) : nothing,
      hasPicture ? toolButton('Take the picture out', 'photo-off', () => design.change('clearPicture', { ids })) : nothing,
    ];
  }

  private showBackground(): void {
    // With nothing selected, properties() gives the background section in place of an element's
    // colour.
    this.stage?.selection.select([]);
    this.stage?.showProperties();
  }

  private connect(ids: readonly string[]): void {
    const line = this.stage?.change<typeof changes, 'connect'>('connect', { ids });
    // The new line becomes the selection only if the change returned one.
    if (line) this.stage?.selection.select([line]);
  }

  private pages(): unknown {
    const { design } = this;
    const { document, page: shown } = design;
    if (!document || !shown) return nothing;
    // Pages are counted from 1 for the user, so index 0 reads "Page 1", while going to a page uses
    // its id.
    const tab = ({ id }: { id: string }, index: number) =>
      html`<button role="tab" aria-selected=${id === shown.id} aria-label=${`Page ${index + 1}`} @click=${() => design.goPage(id)}>${index + 1}</button>`;
    return html`<div class="qz-seg design-pages" role="tablist" aria-label="Pages">${document.pages.map(tab)}</div>
      <button class="qz-tool" aria-label="Add page" ?disabled=${!pageRoom(document)} @click=${() => design.addPage()}>${icon('plus')}</button>
      ${menuButton('Page', 'dots', () => this.pageItems())}`;
  }

  private pageItems(): MenuItem[] {
    const { design } = this;
    const { document } = design;
    if (!document) return [];
    return [
      { label: 'Duplicate page', disabled: !pageRoom(document), run: () => design.addPage(true) },
      { label: 'Delete page', danger: true, disabled: document.pages.length < 2, run: () => design.deletePage() },
    ];
  }
}

/**
 * The items are built at the click, not when the button renders, so disabled states such as the
 * room for pages are current.
 */
const menuButton = (label: string, sign: IconName, items: () => MenuItem[]) =>
  html`<button class="qz-tool" aria-label=${label} aria-haspopup="menu" @click=${({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items())}>
    ${icon(sign)}
  </button>`;

/**
 * Shapes keep their colour in fill and fall back to white if fillColor finds none. Other elements
 * use color, and those without it give undefined, which leaves out the colour box.
 */
function colorOf(element: DesignElement | undefined): string | undefined {
  if (element?.type === 'shape') return fillColor(element.fill) ?? '#ffffff';
  return element && 'color' in element ? element.color : undefined;
}
