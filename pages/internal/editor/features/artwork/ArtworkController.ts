import { nothing } from 'lit';
import { tellProblem } from '#common/problems.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { smallButton } from '#common/widgets/controls.ts';
import { closePopover, closePopovers, openPopover } from '#common/widgets/popover.ts';
import { type ArtworkKind, isShapeCaption } from '#contract/artwork.ts';
import { runGesture } from '#stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { type Placeable, startPlacing } from '../../canvas/input/start-placing.ts';
import type { VectorPicture } from '../../components/artwork/VectorPicture.ts';
import { loadSvg, type SvgFile } from '../../components/base/svg-file.ts';
import type { QZ_ImageComp } from '../../components/pictures/QZ_ImageComp.ts';
import { pickIconFor } from '../../components/settingparts/icon-box.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { parseMarkup, writeAttributes } from '../../model/saved/markup.ts';
import { ArtworkPacks, refineCaptionName } from './ArtworkPacks.ts';
import { Library } from './Library.ts';

type Picture = VectorPicture | QZ_ImageComp;

const kinds = { shapes: 'QZ_ImageComp', icons: 'QZ_SVGIcon', illustrations: 'QZ_Illustration' };

/** The elements of the project XML that name the pack last shown. */
const sections: Partial<Record<ArtworkKind, string>> = { shapes: 'svgShapePackSettings', illustrations: 'svgIllustrationPackSettings' };

/** Shows the libraries at the side or in a pop-up, and puts their pictures on the page. */
export class ArtworkController {
  readonly packs = new ArtworkPacks();
  private readonly panels: Partial<Record<ArtworkKind, Library>> = {};
  /** The set of icons that the selected frame had when the panel was last drawn. */
  private framePack = '';

  constructor(private readonly editor: EditorController) {}

  panel(kind: ArtworkKind): Library {
    this.panels[kind] ??= new Library(kind, this.packs, this.activePack(kind), {
      take: (path, title) => this.add(kind, path, title),
      press: (event, path, title) => this.drag(event, kind, path, title),
      packChosen: (pack) => this.keepActivePack(kind, pack),
    });
    const library = this.panels[kind];
    const framePack = kind === 'icons' ? this.activePack(kind) : this.framePack;
    if (framePack !== this.framePack) library.followPack(framePack);
    this.framePack = framePack;
    return library;
  }

  /** The shapes open at the pack of the shape from which the user draws a connector. */
  applySourceShapePack(source: Owner): void {
    const { shape, shapepack, lastShapePack }: { shape?: unknown; shapepack?: string; lastShapePack?: string } = source as object;
    const pack = (shape ? shapepack : '') || lastShapePack;
    const library = this.panels.shapes;
    if (!pack || pack === (library?.pack ?? this.activePack('shapes'))) return;
    if (library) void library.showPack(pack);
    else this.keepActivePack('shapes', pack);
  }

  panelTools(kind: ArtworkKind): unknown {
    const chooseGlyph = ({ currentTarget }: Event) =>
      pickIconFor(currentTarget as HTMLElement, { value: '', write: (classes) => this.addFontIcon(classes) });
    return [
      kind === 'icons' ? smallButton('Add a font icon', 'typography', chooseGlyph) : nothing,
      smallButton('Open or close all groups', 'fold', () => this.panel(kind).grid.toggleGroups()),
    ];
  }

  /** Offers a library beside `anchor`, at the pack of the `current` picture. Nothing is added to the page. */
  pick(anchor: HTMLElement, kind: ArtworkKind, take: (path: string, file: SvgFile) => unknown, current = ''): void {
    const pack = current.split('/').at(-2) ?? this.panels[kind]?.pack ?? this.activePack(kind);
    const { element } = new Library(kind, this.packs, pack, {
      take(path) {
        closePopover(anchor);
        return loadSvg(path).then((file) => take(path, file), tellProblem);
      },
    });
    Object.assign(element, { className: 'qz-popover qz-tiles-popover', role: 'dialog', ariaLabel: `Choose from the ${kind}` });
    if (openPopover(anchor, element)) element.querySelector('input')?.focus();
  }

  /** Adds a picture by its stored path, where the user sees it or where `place` puts it; null when it cannot be had, which the user is told. */
  async add(kind: ArtworkKind, path: string, title = '', place?: (placeable: Placeable) => void): Promise<Picture | null> {
    const { editor } = this;
    const [component, palette] = await Promise.all([this.load(kind, path, title), editor.use('componentList')]);
    if (!component) return null;
    const frame: { rememberIconPack?(pack: string): void } | null | undefined = palette?.activeShapeFrame as object | null | undefined;
    if (kind === 'icons') frame?.rememberIconPack?.(path.split('/').at(-2) ?? '');
    const add = (x: number, y: number) => editor.placeComponent(component, { x, y });
    if (place) place({ components: [component], add });
    else if (palette) palette.place({ components: [component], add });
    else this.placeNearCorner(component);
    editor.foldFloatingSide();
    focusCanvas(document.body);
    return component;
  }

  /** Drags a picture from its library onto the page. */
  private drag(press: PointerEvent, kind: ArtworkKind, path: string, title: string): void {
    const { editor } = this;
    if (press.button !== 0 || !editor.isHandlingPointer) return;
    const load = async () => {
      const component = await this.load(kind, path, title);
      const add = (x: number, y: number) => {
        if (component && editor.isHandlingPointer) editor.placeComponent(component, { x, y });
        focusCanvas(document.body);
      };
      return component && { components: [component], add };
    };
    runGesture(press, editor.lifetime, () => {
      closePopovers();
      return startPlacing(editor, load());
    });
  }

  /** A picture that is on no page yet. */
  private async load(kind: ArtworkKind, path: string, title: string): Promise<Picture | null> {
    const { editor } = this;
    const { page } = editor;
    const [file, component] = await Promise.all([
      loadSvg(path).catch(tellProblem),
      editor.newComponent(kinds[kind]) as Promise<Picture | null>,
    ]);
    if (!file || !component || editor.page !== page || !editor.rights.mayAdd) return null;
    if ('showPicture' in component) component.showPicture(path, file);
    else {
      const caption = isShapeCaption(path);
      component.setPicture({ ...file, id: path }, false);
      Object.assign(component, { text: caption ? refineCaptionName(title) : '', showAltText: true, caption, maintainSize: caption });
    }
    return component;
  }

  async addFontIcon(fontClass: string): Promise<void> {
    const component = await this.editor.newComponent('QZ_Icon');
    if (component) this.placeNearCorner(Object.assign(component, { fontClass }));
  }

  /** A hundred units into what the user sees of the page; as many pixels where that would be further. */
  private placeNearCorner(component: QZ_Component): void {
    const { canvas, SCALE } = this.editor;
    const { left, top } = canvas.holder.getBoundingClientRect();
    const corner = canvas.toPage({ clientX: left, clientY: top }, SCALE);
    const { x, y } = this.editor.keepOnPage(corner);
    const inset = 100 / Math.max(1, SCALE);
    this.editor.placeComponent(component, { x: Math.round(x + inset), y: Math.round(y + inset) });
  }

  private activePack(kind: ArtworkKind): string {
    // A frame keeps its own set, whichever library it was chosen in.
    const frame: { lastIconPack?: string } | null | undefined = qz_main.componentList?.activeShapeFrame as object | null | undefined;
    if (kind === 'icons') return frame?.lastIconPack ?? '';
    const xml = this.editor.projectSections.get(sections[kind]?.toLowerCase() ?? '') ?? '';
    return parseMarkup(xml).firstElementChild?.getAttribute('activepack') ?? '';
  }

  /** Looking around changes no project: the pack goes with the next save. */
  private keepActivePack(kind: ArtworkKind, activepack: string): void {
    const name = sections[kind];
    if (name) this.editor.keepSection(name.toLowerCase(), `<${name}${writeAttributes({ activepack })}></${name}>`);
  }
}

declare global {
  interface QZ_Main {
    artworkController?: ArtworkController;
  }
}
