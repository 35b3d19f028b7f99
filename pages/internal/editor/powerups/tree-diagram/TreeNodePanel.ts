/*
 * Shows the fields of one node beside it and writes every edit straight into the tree of the
 * diagram. The panel holds just the id: at each drawing it looks the node up in the current tree,
 * so it follows changes made elsewhere and draws nothing once the node is gone. Arrow keys pressed
 * outside of its text fields go to the diagram, which moves the selection and shows the panel for
 * the new node. Choosing a picture is a function of its own, so that the diagram can call it
 * without an open panel.
 */
import './node-panel.css';
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import { lastingAddress, shownAddress } from '#common/media/picture-address.ts';
import { colorLabel } from '#common/utils/color-name.ts';
import { isTextField, targetOf } from '#common/utils/focus.ts';
import { colorButton, dropDown, switchBox, textArea, textField } from '#common/widgets/controls.ts';
import { assetPath } from '#contract/artwork.ts';
import { findNodeById } from '#contract/powerups/tree.ts';
import type { NodeSection, TreeNode } from '#contract/powerups/tree-diagram.ts';
import { type Flavour, nodeColors, type TextField } from '#contract/powerups/tree-flavours.ts';
import { BesidePanel } from '../base/BesidePanel.ts';
import type { QZ_TreeDiagram_ID } from './QZ_TreeDiagram_ID.ts';

/** The fields of one node. They follow the selection too, which the arrow keys move. */
export class TreeNodePanel extends BesidePanel<QZ_TreeDiagram_ID> {
  private id = '';

  protected get anchor(): HTMLElement | null | undefined {
    return this.powerUp.nodeElement(this.id);
  }

  /**
   * The id is set before opening, since both the anchor and the rows are found by it. The listener
   * is added only when `open` hands out a signal, and it ends with that signal.
   */
  show(id: string): void {
    this.id = id;
    const signal = this.open('Node');
    if (signal) this.element?.addEventListener('keydown', (event) => this.press(event), { signal });
  }

  protected rows(): TemplateResult | undefined {
    const node = findNodeById(this.powerUp.tree, this.id);
    // Keyed by the id, so that another node gets new fields and never the half-written text of the
    // one before.
    return node && html`${keyed(this.id, this.fieldsOf(node))}`;
  }

  /**
   * Lets the arrow keys go on in the tree, outside of the panel's fields. What has opened out of the panel, such as the icons, has its own.
   */
  private press(event: KeyboardEvent): void {
    const target = targetOf(event) as Element;
    // Text fields need the arrows for their caret and a select for its choice.
    if (!event.key.startsWith('Arrow') || isTextField(target) || target.matches('select')) return;
    // The nearest popover around the target must be this panel; for one that opened out of it,
    // that is another element.
    if (target.closest('[popover]') !== this.element) return;
    // Otherwise the arrow would scroll as well as move the selection.
    event.preventDefault();
    this.powerUp.navigateFromSelected(event.key);
  }

  private fieldsOf(node: TreeNode): TemplateResult {
    const { powerUp: diagram, id } = this;
    const flavour: Flavour = diagram.flavour;
    // Ties a control to one field of the node. `value` is what was drawn, while `stored` looks the
    // node up again and so sees what others have written since; it is empty when the node has
    // gone.
    const property = <Name extends TextField | 'name' | 'status'>(name: Name) => ({
      value: node[name],
      write: (text: string) => {
        // A node keeps its name rather than having none.
        if (name !== 'name' || text.trim()) diagram.change('updateNode', { id, node: { [name]: text.trim() } });
        // Also runs after an empty name was refused, so that the panel is drawn again from the
        // name that still stands.
        this.renderNow();
      },
      stored: () => findNodeById(diagram.tree, id)?.[name] ?? '',
    });
    // The flavour decides which fields there are and what they are called; the note alone gets
    // several lines.
    const field = ([name, label]: [string, string]) => {
      const options = { width: 'wide' } as const;
      return name === 'note'
        ? textArea(label, property('note'), { ...options, rows: 2 })
        : textField(label, property(name as TextField), options);
    };
    // 'No status' comes first and stands for 'none'; behind it come the flavour's own, reduced
    // from records to their labels.
    const statuses = { none: 'No status', ...Object.fromEntries(Object.entries(flavour.statuses).map(([key, { label }]) => [key, label])) };
    return html`<div class="node-panel-rows" style="--accent: ${flavour.accent}">
      ${textField('Name', property('name'), { width: 'wide' })}${Object.entries(flavour.fields).map(field)}
      <div class="qz-label">Status${dropDown('Status', property('status'), statuses, { width: 'wide' })}</div>
      ${this.buildColorRow('Colour', node.backgroundColor, nodeColors)}${this.buildImageRow(node)}
      ${flavour.hasSections ? this.sections(node) : nothing}
    </div>`;
  }

  private buildColorRow(label: string, current: string, palette: readonly string[]): TemplateResult {
    // The empty colour stands first in the row and gives the node back to the theme. Colours are
    // compared without regard to case, so '#AABBCC' marks the swatch '#aabbcc' as pressed.
    const swatch = (
      color: string,
    ) => html`<button class="qz-swatch" title=${color ? colorLabel(color) : 'Theme default'} aria-label=${color ? colorLabel(color) : 'Theme default'}
      aria-pressed=${color.toLowerCase() === current.toLowerCase()} style=${color ? `--color: ${color}` : '--color: transparent'}
      @click=${() => this.powerUp.change('setcolor', { id: this.id, color })}></button>`;
    return html`<div class="qz-label" role="group" aria-label=${label}>${label}<div class="qz-swatches">${['', ...palette].map(swatch)}</div></div>`;
  }

  private buildImageRow({ image }: TreeNode): TemplateResult {
    const button = (kind: 'icon' | 'image', label: string) => {
      // `currentTarget` is set only while the event is being handled, so it is read here, before
      // anything is awaited. The picker then opens beside the button and not beside the node.
      const pick = ({ currentTarget }: Event) => this.powerUp.openLibraryPicker(this.id, kind, currentTarget as HTMLElement);
      return html`<button class="qz-btn" title="Pick an ${kind} from the library" @click=${pick}>${image ? label : `+ ${label}`}</button>`;
    };
    const remove = html`<button class="qz-btn is-plain" title="Remove icon/image" aria-label="Remove icon/image"
      @click=${() => this.powerUp.change('removeimage', { id: this.id })}>✕</button>`;
    return html`<div class="qz-label" role="group" aria-label="Icon / Image">Icon / Image
      <div class="qz-line">
        ${image ? html`<img src=${shownAddress(image)} alt="" />` : nothing}${button('icon', 'Icon')}${button('image', 'Image')}${image ? remove : nothing}
      </div>
    </div>`;
  }

  private sections({ blocks, blockVisibility }: TreeNode): TemplateResult {
    const { powerUp: diagram, id } = this;
    // Takes just the fields that change, so a new colour does not write the name along with it.
    const change = (sectionId: string, section: Partial<NodeSection>) => diagram.change('updatesection', { id, sectionId, section });
    // The colour is cut to '#rrggbb', so '#e3e8e680' is stored as '#e3e8e6'. The fallback colour
    // is shown but not stored. An emptied name is put back by hand: nothing was changed, so no new
    // drawing would restore it.
    const row = ({ id: sectionId, name, background }: NodeSection) => html`<li class="qz-line">
      ${colorButton(`Colour of ${name}`, { value: background || '#e3e8e6', write: (color) => change(sectionId, { background: color.slice(0, 7) }) })}
      <span class="qz-field qz-grow"><input aria-label="Section" .value=${name} @change=${({ currentTarget }: Event) => {
        const written = (currentTarget as HTMLInputElement).value.trim();
        if (written) change(sectionId, { name: written });
        else (currentTarget as HTMLInputElement).value = name;
      }} /></span>
      <button class="qz-tool is-small" aria-label="Remove ${name}" @click=${() => diagram.change('deletesection', { id, sectionId })}>${icon('x')}</button>
    </li>`;
    const visible = {
      value: blockVisibility,
      write: (blockVisibility: boolean) => diagram.change('updateNode', { id, node: { blockVisibility } }),
    };
    return html`<div class="qz-label" role="group" aria-label="Sections">Sections
      ${blocks.length > 0 ? html`<ul>${blocks.map(row)}</ul>` : nothing}
      <div class="qz-line">
        <button class="qz-btn" @click=${() => diagram.change('addsection', { id })}>${icon('plus')}Add section</button>
        ${blocks.length > 0 ? switchBox('Show', visible) : nothing}
      </div>
    </div>`;
  }
}

/** Lets the user take a picture for a node from a library: icons beside the anchor, images in a dialog. The node may be gone when they have chosen. */
export async function pickNodePicture(diagram: QZ_TreeDiagram_ID, id: string, kind: 'icon' | 'image', anchor: HTMLElement): Promise<void> {
  const { editor } = diagram;
  // For a node that is gone there is no picture and no type, so the icons open at a pack instead.
  const { image = '', imageType } = findNodeById(diagram.tree, id) ?? {};
  const take = (image: string, imageType: 'icon' | 'image') => diagram.change('setimage', { id, image, imageType });
  if (kind === 'image') {
    const picture = await (await editor.use('imageController'))?.pick();
    // Closing the dialog without a choice gives nothing, and the old picture stays.
    if (picture) take(lastingAddress(picture.id), 'image');
    return;
  }
  const takeIcon = (path: string) => {
    // The pack is the folder that holds the icon: 'icons/flags/it.svg' gives 'flags'. A path
    // without a folder gives an empty text, which counts as no pack below.
    diagram.lastIconPack = path.split('/').at(-2) ?? '';
    take(path, 'icon');
  };
  // The icons open at the node's own icon if it has one, else at the pack used last in this
  // diagram, else at that of the flavour.
  const first = imageType === 'icon' ? image : assetPath('icons', diagram.lastIconPack || diagram.flavour.iconPack, '');
  (await editor.use('artworkController'))?.pick(anchor, 'icons', takeIcon, first);
}
