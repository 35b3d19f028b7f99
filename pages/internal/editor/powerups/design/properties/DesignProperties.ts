/*
 * Draws the properties panel of a design and chooses its sections by what is selected. Nothing
 * selected leads to the sections of the page, one element or several of one data type to the
 * sections of that type, and any other selection to parts by kind with shared effects. The
 * controls work through a SelectionPart, which ties the elements to the stage. Page and selection
 * are read from the design at each drawing, while the folded sections are kept per design outside
 * the class.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { commonColors } from '#common/widgets/fields/color-picker.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { type DesignElement, type DesignPage, type designChanges, docColors } from '#contract/powerups/design.ts';
import { placeFields } from '../../stage/place-section.ts';
import { Sections, type TitledSection } from '../../stage/Sections.ts';
import type { Design } from '../Design.ts';
import { TYPE_LABELS } from '../DesignScene.ts';
import { pageSizeText } from '../formats.ts';
import { chartSections, mapSections, qrSections, tableSections } from './data.ts';
import { backOf, effectsSection, opacityControl, shadowControls } from './effects.ts';
import { pageSections } from './page.ts';
import { pictureSections } from './pictures.ts';
import { SelectionPart } from './SelectionPart.ts';
import { hasCorners, iconSections, lineSections, radiusControl, shapeSections } from './shapes.ts';
import { textSections } from './texts.ts';

/** The types that have sections of their own in a mixed selection. */
const PART_KINDS = ['shape', 'text', 'icon', 'line'] as const;

/**
 * Keyed by the design, so the folds outlast a panel that is built anew, and can be freed together
 * with the design.
 */
const folds = new WeakMap<Design, Sections>();

/** The sections of the properties of a design. Those that the user has folded stay so. */
export function foldsOf(design: Design): Sections {
  const sections = folds.get(design) ?? new Sections();
  folds.set(design, sections);
  // Looks up the stage when it is called, since the design may have another one by then, or none.
  sections.redraw = () => design.stage?.redraw();
  return sections;
}

/** What the properties of a design show: of what is selected, or else of the page. */
export class DesignProperties {
  private readonly sections: Sections;
  /** Pictures whose background is being removed. */
  private readonly cut = new Set<string>();

  constructor(private readonly design: Design) {
    this.sections = foldsOf(design);
  }

  /** What they are about, and what more there is to say of it. */
  get title(): readonly [string, string] {
    const { page, selected } = this;
    const [first, other] = selected;
    if (!first) return [this.design.pageTitle, page ? pageSizeText(page) : ''];
    if (!other) return [first.name || TYPE_LABELS[first.type], ''];
    // Several elements are a group only if they all share one g; elements without any g would
    // otherwise look alike and pass as a group.
    const isGroup = first.g !== undefined && selected.every(({ g }) => g === first.g);
    // Lists the kinds in the order of PART_KINDS and not of the selection. Pictures, charts and
    // other types are counted in the number but not named.
    const kinds = PART_KINDS.filter((kind) => selected.some(({ type }) => type === kind)).map((kind) => TYPE_LABELS[kind]);
    return [isGroup ? 'Group' : `${selected.length} selected`, kinds.join(', ')];
  }

  tool(): unknown {
    return this.sections.tool();
  }

  draw(): unknown {
    const { design, page, selected } = this;
    const { stage } = design;
    if (!page || !stage) return nothing;
    const palette = [...docColors(page), ...commonColors];
    const [first, other] = selected;
    if (!first) return this.sections.draw([...design.moreSections([]), ...pageSections(design, page, palette)]);
    // Several charts, tables or maps are edited together like a single one. Two pictures are not:
    // they go through partsOf, as a mixed selection does.
    const isOneKind = /^(chart|table|map)$/.test(first.type) && selected.every(({ type }) => type === first.type);
    const own = other && !isOneKind ? this.partsOf(selected, page, palette) : this.sectionsOf(selected, page, palette);
    const isLocked = stage.commands.haveFlag('locked');
    // Keeps the controls of a locked selection in view, but inert takes clicks and focus from
    // them.
    const rested = ([id, title, controls]: TitledSection): TitledSection => [
      id,
      title,
      html`<div class="design-locked" inert>${controls}</div>`,
    ];
    // The layout section stays outside of this treatment because it holds the button that unlocks.
    // It makes its flip buttons inert by itself.
    const drawn = this.sections.draw([
      ...[...design.moreSections(selected), ...own].map((each) => (isLocked ? rested(each) : each)),
      this.layout(selected),
    ]);
    // True if something selected has no section of its own in partsOf, which the note below then
    // explains. Two texts and a chart give true, two texts and a shape false.
    const rest = !isOneKind && selected.some(({ type }) => !(PART_KINDS as readonly string[]).includes(type));
    return [
      isLocked ? html`<p class="qz-quiet stage-panel-note">Unlock it to change it.</p>` : nothing,
      drawn,
      other && rest
        ? html`<p class="qz-quiet stage-panel-note">Click a picture, chart or table in it to change it on its own.</p>`
        : nothing,
    ];
  }

  /** The sections for elements of one type. */
  private sectionsOf(elements: readonly DesignElement[], page: DesignPage, palette: readonly string[]): TitledSection[] {
    const part = this.part(elements);
    return [...this.ownSections(elements, palette), effectsSection(part, page, palette)];
  }

  /**
   * The first element decides the sections, so the caller must pass elements of one type. An empty
   * list gives no sections. hasRadius is false when partsOf draws one radius control for shapes
   * and pictures together.
   */
  private ownSections(elements: readonly DesignElement[], palette: readonly string[], hasRadius = true): TitledSection[] {
    const { design } = this;
    // The cases below know the type of the elements, but TypeScript does not.
    const part = this.part(elements) as never;
    // The fonts used on all pages, without duplicates. Elements that have no font field add an
    // empty list, which flatMap drops, and without a document the result is empty.
    const fonts = [...new Set(design.document?.pages.flatMap(({ els }) => els.flatMap((each) => ('font' in each ? each.font : []))))];
    switch (elements[0]?.type) {
      case 'text':
        return textSections(part, palette, fonts);
      case 'shape':
        return shapeSections(part, palette, hasRadius);
      case 'image':
        return pictureSections(part, palette, this.cutting(elements[0]));
      case 'line':
        return lineSections(part, palette, (ids) => void design.stage?.change<typeof designChanges, 'detach'>('detach', { ids }));
      case 'icon':
        return iconSections(part, palette);
      case 'chart':
        return chartSections(part, palette, fonts);
      case 'table':
        return tableSections(part, palette, fonts);
      case 'qr':
        return qrSections(part, palette);
      case 'map':
        return mapSections(part, palette);
      default:
        return [];
    }
  }

  private cutting(picture: DesignElement): unknown {
    const { design } = this;
    if (picture.type !== 'image' || !picture.src) return nothing;
    const { id, src } = picture;
    const isBusy = this.cut.has(id);
    // The id is noted before the first redraw, so the busy line replaces the button while the work
    // runs and it cannot be started twice from there. It is taken out before the second redraw,
    // which brings the button back.
    const remove = async () => {
      this.cut.add(id);
      design.stage?.redraw();
      await design.removePictureBackground(id, src);
      this.cut.delete(id);
      design.stage?.redraw();
    };
    return isBusy
      ? html`<div class="is-wide">${busyLine('Removing the background')}</div>`
      : html`<button type="button" class="qz-btn is-wide" @click=${remove}>${icon('scissors')}Remove the background</button>`;
  }

  /** Each kind by itself; the shadow belongs to the shape that the others lie on, the opacity to all, and the radius to pictures too. */
  private partsOf(selected: readonly DesignElement[], page: DesignPage, palette: readonly string[]): TitledSection[] {
    // In the order of PART_KINDS. Empty kinds are dropped, so ownSections finds a first element in
    // each list.
    const kinds = PART_KINDS.map((kind) => selected.filter(({ type }) => type === kind)).filter(({ length }) => length > 0);
    const back = backOf(selected.filter((element) => element.type === 'shape'));
    const hasPictures = selected.some(({ type }) => type === 'image');
    // Effects are shared here instead of repeated under each kind. Without a shape to lie on there
    // is no shadow control, and without a picture the radius stays in the section of the shapes.
    const effects = [
      back ? shadowControls(this.part([back]), page, palette) : nothing,
      hasPictures ? radiusControl(this.part(selected.filter(hasCorners))) : nothing,
      opacityControl(this.part(selected)),
    ];
    return [...kinds.flatMap((elements) => this.ownSections(elements, palette, !hasPictures)), ['effects', 'Effects', effects]];
  }

  private layout(selected: readonly DesignElement[]): TitledSection {
    const { stage } = this.design;
    const [only, other] = selected;
    const isLocked = stage?.commands.haveFlag('locked');
    // Turns the flag of each element around by itself, so a selection with mixed flags stays
    // mixed. A missing flag becomes true, and true becomes undefined rather than false. The value
    // passed to write is ignored by the setter.
    const flip = (key: 'flipX' | 'flipY') =>
      this.part(selected)
        .property(
          () => true,
          (_, element) => ({ [key]: !Reflect.get(element, key) || undefined }),
        )
        .write(true);
    // Holds for a single picture with a source, unless its fit is contain.
    const isCropped = !other && only?.type === 'image' && only.src && only.fit !== 'contain';
    const canFlip = !other && (only?.type === 'image' || only?.type === 'shape' || only?.type === 'icon');
    return [
      'layout',
      'Layout',
      [
        stage ? placeFields(stage, !other && (only?.type === 'text' || only?.type === 'line') ? ['height'] : []) : nothing,
        isCropped ? html`<p class="qz-quiet is-wide">W and H crop the picture.</p>` : nothing,
        canFlip
          ? html`<div class="qz-line" ?inert=${isLocked}>
              ${toolButton('Flip horizontal', 'flip-horizontal', () => flip('flipX'))}${toolButton('Flip vertical', 'flip-vertical', () => flip('flipY'))}
            </div>`
          : nothing,
        html`<button type="button" class="qz-btn is-wide" @click=${() => stage?.commands.toggleFlag('locked')}>${icon(isLocked ? 'lock-open' : 'lock')}${isLocked ? 'Unlock' : 'Lock'}</button>`,
      ],
    ];
  }

  /**
   * Needs an open stage, which the cast takes for granted: draw returns early when there is none.
   */
  private part<Element extends DesignElement>(elements: readonly Element[]): SelectionPart<Element> {
    return new SelectionPart(this.design.stage as NonNullable<Design['stage']>, elements);
  }

  /**
   * Read from the design at each use, so the panel follows a change of page or selection without
   * being told.
   */
  private get page(): DesignPage | undefined {
    return this.design.page;
  }

  private get selected(): readonly DesignElement[] {
    return this.design.selected;
  }
}
