/*
 * Gives the toolbar of a diagram frame two menus over the same diagramPacks. One begins an AI
 * prompt for a kind of diagram; the other remembers a pack on the frame and opens the palette with
 * it, and the button of that menu shows the remembered pack.
 */
import { icon } from '#common/icons.ts';
import { getShapeAIPlaceholder } from '#common/utils/shape-prompts.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { assetPath } from '#contract/artwork.ts';
import { GeneratingToolbar } from '../base/GeneratingToolbar.ts';
import { html, toolButton } from '../base/kind.ts';
import { openFramePalette } from '../base/library-frame.ts';
import { svgAddress } from '../base/svg-file.ts';
import { diagramPacks, type QZ_DiagramFrame } from './QZ_DiagramFrame.ts';

/** The AI, and the shapes of the frame. */
export class QZ_DiagramFrameQuickSettings extends GeneratingToolbar<QZ_DiagramFrame> {
  override controls() {
    // Falls back to the first pack when nothing is selected or the remembered pack is unknown, and
    // to empty names should the list itself be empty.
    const { n = '', l, cover = '' } = diagramPacks.find(({ n }) => n === this.components[0]?.lastShapePack) ?? diagramPacks[0] ?? {};
    const picture = svgAddress(assetPath('shapes', n, cover));
    return [
      html`<button class="qz-tool" title="Shapes: ${l}" aria-label="Shape pack" aria-haspopup="menu" @click=${this.choosePack}>
        <img class="diagram-pack" alt="" draggable="false" src=${picture} />${icon('chevron-down')}
      </button>`,
    ];
  }

  /** Begins the prompt for a diagram with the shapes of a pack. */
  protected override promptOptions(): unknown {
    const open = ({ currentTarget }: Event) =>
      openMenu(
        currentTarget as HTMLElement,
        diagramPacks.map(({ n, l }) => ({
          label: l,
          // Trimmed and given one space, so that the user can type on directly after it.
          run: () => this.suggest(`${getShapeAIPlaceholder(n).trim()} `),
        })),
      );
    return toolButton('Kinds of diagrams', 'triangle-square-circle', open);
  }

  /**
   * An arrow function in a field keeps its this when the template hands it over as a listener.
   */
  private readonly choosePack = ({ currentTarget }: Event) => {
    const anchor = currentTarget as HTMLElement;
    const [frame] = this.components;
    const choose = (pack: string) => {
      frame?.rememberPalettePack(pack);
      if (frame) void openFramePalette(frame, false, pack);
    };
    // A frame that remembers no pack has 'general' ticked.
    openMenu(
      anchor,
      diagramPacks.map(({ n, l }) => ({ label: l, checked: n === (frame?.lastShapePack || 'general'), run: () => choose(n) })),
    );
  };
}
