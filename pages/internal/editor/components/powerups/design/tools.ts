import { html, nothing } from 'lit';
import {
  type changes,
  connectEnds,
  type DesignDocument,
  type DesignElement,
  pageRoom,
} from '../../../../../../contract/powerups/design.ts';
import { type IconName, icon } from '../../../../common/icons.ts';
import { toolButton } from '../../../../common/widgets/controls.ts';
import { type MenuItem, openMenu } from '../../../../common/widgets/menu.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import type { Filling } from '../stage/StageWindow.ts';
import { newLine, newShape, newText, type TextRole } from './adding.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** What a design brings into the parts around its stage. */
export class DesignTools implements Filling {
  readonly label = 'Design tools';

  constructor(private readonly design: QZ_Design_ID) {}

  private get stage(): Stage<DesignDocument> | undefined {
    return this.design.stage;
  }

  tools(): unknown {
    const { page } = this.design;
    if (!page) return nothing;
    const menu = (label: string, sign: IconName, items: () => MenuItem[]) =>
      html`<button class="qz-tool" aria-label=${label} aria-haspopup="menu" @click=${({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items())}>${icon(sign)}</button>`;
    const text = (label: string, role: TextRole) => ({ label, run: () => this.add(newText(page, role), true) });
    const shape = (label: string, kind: string) => ({ label, run: () => this.add(newShape(page, kind)) });
    return [
      menu('Text', 'letter-t', () => [text('Heading', 'heading'), text('Subheading', 'subheading'), text('Body text', 'body')]),
      menu('Shape', 'shape', () => [
        ...[shape('Rectangle', 'rect'), shape('Ellipse', 'ellipse'), shape('Triangle', 'triangle'), shape('Arrow', 'arrow')],
        'line',
        { label: 'Line', run: () => this.add(newLine(page)) },
        { label: 'Line with an arrow', run: () => this.add(newLine(page, 'arrow')) },
      ]),
      html`<i class="qz-split"></i>`,
      this.pages(),
      html`<i class="qz-split"></i>`,
    ];
  }

  selectionTools(): unknown {
    const { design, stage } = this;
    const ids = stage?.selection.ids ?? [];
    const ends = design.page && connectEnds(design.page.els, ids);
    return ends ? toolButton('Connect', 'route', () => this.connect(ids)) : nothing;
  }

  /** On top of all, or of the open group, and selected. */
  add(element: DesignElement, isWritten = false): void {
    const { stage } = this;
    if (!stage) return;
    stage.writing.end();
    const above = stage.selection.openGroup;
    const ids = stage.change<typeof changes, 'addEls'>('addEls', { els: [element], ...(above && { above }) }) ?? [];
    stage.selection.select(ids);
    const [id] = ids;
    if (isWritten && id) stage.writing.start(id);
    else stage.focus();
  }

  private connect(ids: readonly string[]): void {
    const line = this.stage?.change<typeof changes, 'connect'>('connect', { ids });
    if (line) this.stage?.selection.select([line]);
  }

  private pages(): unknown {
    const { design } = this;
    const { document, page: shown } = design;
    if (!document || !shown) return nothing;
    const tab = ({ id }: { id: string }, index: number) =>
      html`<button role="tab" aria-selected=${id === shown.id} aria-label=${`Page ${index + 1}`} @click=${() => design.goPage(id)}>${index + 1}</button>`;
    const showMenu = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, this.pageItems());
    return html`<div class="qz-seg design-pages" role="tablist" aria-label="Pages">${document.pages.map(tab)}</div>
      <button class="qz-tool" aria-label="Add page" ?disabled=${!pageRoom(document)} @click=${() => design.change('addPage')}>${icon('plus')}</button>
      <button class="qz-tool" aria-label="Page" aria-haspopup="menu" @click=${showMenu}>${icon('dots')}</button>`;
  }

  private pageItems(): MenuItem[] {
    const { design } = this;
    const { document } = design;
    if (!document) return [];
    return [
      { label: 'Duplicate page', disabled: !pageRoom(document), run: () => design.change('addPage', { duplicate: true }) },
      { label: 'Delete page', danger: true, disabled: document.pages.length < 2, run: () => design.change('deletePage') },
    ];
  }
}
