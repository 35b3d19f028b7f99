import { assetPath } from '../../../../../contract/artwork.ts';
import { icon } from '../../../common/icons.ts';
import { getShapeAIPlaceholder } from '../../../common/utils/shape-prompts.ts';
import { openMenu } from '../../../common/widgets/menu.ts';
import { GeneratingToolbar } from '../base/GeneratingToolbar.ts';
import { html, toolButton } from '../base/kind.ts';
import { svgAddress } from '../base/svg-file.ts';
import { diagramPacks, type QZ_DiagramFrame } from './QZ_DiagramFrame.ts';

/** The AI, and the shapes of the frame. */
export class QZ_DiagramFrameQuickSettings extends GeneratingToolbar<QZ_DiagramFrame> {
  override controls() {
    const { n = '', l, cover = '' } = diagramPacks.find(({ n }) => n === this.components[0]?.lastShapePack) ?? diagramPacks[0] ?? {};
    const picture = svgAddress(assetPath('shapes', n, cover));
    return [
      html`<button class="qz-tool" title="Shapes: ${l}" aria-label="Shape pack" aria-haspopup="menu" @click=${this.choosePack}>
        <img class="diagram-pack" alt="" draggable="false" src=${picture} />${icon('chevron-down')}
      </button>`,
      this.editor.hasFeature('artworkController') &&
        toolButton('Add a shape', 'plus', ({ currentTarget }) => this.openLibrary(currentTarget as HTMLElement)),
    ];
  }

  /** Begins the prompt for a diagram with the shapes of a pack. */
  protected override promptOptions(): unknown {
    const open = ({ currentTarget }: Event) =>
      openMenu(
        currentTarget as HTMLElement,
        diagramPacks.map(({ n, l }) => ({
          label: l,
          run: () => this.suggest(`${getShapeAIPlaceholder(n).trim()} `),
        })),
      );
    return toolButton('Kinds of diagrams', 'triangle-square-circle', open);
  }

  private readonly choosePack = ({ currentTarget }: Event) => {
    const anchor = currentTarget as HTMLElement;
    const { value, write } = this.property('lastShapePack');
    const choose = (pack: string) => {
      write(pack);
      this.openLibrary(anchor);
    };
    openMenu(
      anchor,
      diagramPacks.map(({ n, l }) => ({ label: l, checked: n === (value || 'general'), run: () => choose(n) })),
    );
  };

  /** Its shapes go into the frame. */
  private async openLibrary(anchor: HTMLElement): Promise<void> {
    const { pack } = this.components[0]?.getPaletteConfig() ?? {};
    const artwork = await this.editor.use('artworkController');
    artwork?.pick(anchor, 'shapes', (path) => artwork.add('shapes', path), `/shapes/${pack}/`);
  }
}
