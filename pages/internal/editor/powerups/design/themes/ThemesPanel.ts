/*
 * Shows theme tiles for the selected elements and puts the chosen theme on them. Opening the panel
 * imports the engine module, and until that arrives content() draws placeholders. After that each
 * redraw passes through sectionsOf(), which reuses the sections kept in drawn while their key is
 * unchanged, and tiles() turns them into buttons. A press goes through pick() to wear(), which
 * compares the theme with the elements it was made from and sends the stage one applyTheme change.
 */
import { html } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { focusByArrow } from '#common/widgets/lists/arrow-keys.ts';
import { type DesignElement, type designChanges, type ElementFields, hex6 } from '#contract/powerups/design.ts';
import type { Sections } from '../../stage/Sections.ts';
import type { OwnPanel } from '../../stage/StageWindow.ts';
import type { Design } from '../Design.ts';
import { fontSpecs, loadFonts } from '../drawing/text/fonts.ts';
import { fontLoads } from '../drawing/text/measure.ts';
import type { DesignTheme, ThemeSection } from './toolkit.ts';

/**
 * Names the module as a type only, so the engine itself is fetched by the import() in load().
 */
type Engine = typeof import('./engine.ts');

interface Drawn {
  /**
   * Stands for all that the pictures depend on; sectionsOf() draws anew when it differs.
   */
  readonly key: string;
  /** What the themes were made of. */
  readonly selected: readonly DesignElement[];
  /**
   * The strings are the pictures of the section's themes in the same order: tiles() pairs them by
   * index.
   */
  readonly sections: readonly (readonly [ThemeSection, readonly string[]])[];
}

/** In pixels. */
const [tileWidth, tileHeight] = [70, 56];
const columns = 3;

/** The panel with other looks for what is selected, each as a small picture of it. */
export class ThemesPanel {
  isOpen = false;
  private engine: Engine | undefined;
  private isLoading = false;
  /**
   * Cleared by toggle(), so that closing and opening again gives load() another try.
   */
  private hasFailed = false;
  /** The themes as they were last drawn: anew when the selection looks different, and not when it is only moved. */
  private drawn: Drawn | undefined;

  constructor(
    private readonly design: Design,
    private readonly folds: Sections,
  ) {}

  toggle(isOpen = !this.isOpen): void {
    this.isOpen = isOpen;
    this.hasFailed = false;
    // Not awaited: the redraw below shows the placeholders at once, and load() redraws by itself
    // when it is done.
    if (isOpen) void this.load();
    this.design.stage?.redraw();
  }

  panel(): OwnPanel | undefined {
    if (!this.isOpen) return undefined;
    return {
      label: 'Themes',
      content: html`<div class="qz-scroll">${this.content()}</div>`,
      keepsBar: true,
      close: () => this.toggle(false),
    };
  }

  private async load(): Promise<void> {
    const { stage } = this.design;
    // Opening again during or after a successful import ends here, which also keeps the font
    // listener from being added twice.
    if (!stage || this.engine || this.isLoading) return;
    this.isLoading = true;
    try {
      this.engine = await import('./engine.ts');
      // Letters in the tiles may have been drawn before their font arrived. The redraw asks for
      // the key again, and fontLoads() is part of it. The signal takes the listener away with the
      // stage.
      document.fonts.addEventListener('loadingdone', () => stage.redraw(), { signal: stage.lifetime });
    } catch (error) {
      console.warn(error);
      this.hasFailed = true;
    }
    // Reached after a failure too; otherwise the guard above would block the next try.
    this.isLoading = false;
    stage.redraw();
  }

  private content(): unknown {
    const { engine, design, hasFailed } = this;
    const { selected } = design;
    const note = (text: string) => html`<p class="qz-quiet stage-panel-note" role="status">${text}</p>`;
    if (hasFailed) return note('Themes could not load. Close and open them again.');
    if (selected.length === 0) return note('Select something to see its themes.');
    if (!engine)
      return html`<div class="design-themes" role="status" aria-label="Loading">${Array.from({ length: 6 }, () => html`<i></i>`)}</div>`;
    const sections = this.sectionsOf(engine, selected);
    if (sections.length === 0) return note('There are no themes for this.');
    // A selection with at least one unlocked element stays usable.
    const isLocked = selected.every(({ lock }) => lock);
    const drawn = this.folds.draw(sections.map(([section, tiles]) => [section.id, section.title, this.tiles(section, tiles)]));
    return isLocked ? [note('Unlock it to change it.'), html`<div inert>${drawn}</div>`] : drawn;
  }

  private sectionsOf({ groundBehind: groundOf, sectionsOn, signature, tile }: Engine, selected: readonly DesignElement[]) {
    const { page } = this.design;
    if (!page) return [];
    const bg = groundOf(page, selected);
    // The ids belong to the key because themes carry the ids of their elements: with an identical
    // copy selected, old tiles would still change the first one.
    const key = JSON.stringify([signature(selected), selected.map(({ id }) => id), bg, fontLoads()]);
    if (this.drawn?.key === key) return this.drawn.sections;
    const sections = sectionsOn(page, selected).map((section) => {
      const draw = (theme: DesignTheme, index: number) => tile(theme, bg, tileWidth, tileHeight, `${section.id}${index}`);
      for (const theme of section.themes) loadFonts(fontSpecs({ els: [...theme.els] }));
      return [section, section.themes.map(draw)] as const;
    });
    this.drawn = { key, selected, sections };
    return sections;
  }

  private tiles(section: ThemeSection, pictures: readonly string[]): unknown {
    const current = new Map(this.design.selected.map((element) => [element.id, element]));
    // Worn means that every element agrees in every field the section owns; other fields may
    // differ.
    const isWorn = ({ els }: DesignTheme) =>
      els.every((element) => section.owns.every((key) => isAlike(element, current.get(element.id), key)));
    const worn = section.themes.find(isWorn);
    // Just one tile is in the tab order, the worn one or else the first; the arrow keys reach the
    // rest.
    const face = (theme: DesignTheme, index: number) =>
      html`<button type="button" class="design-theme" tabindex=${theme === (worn ?? section.themes[0]) ? 0 : -1} aria-pressed=${theme === worn} @click=${({ currentTarget }: Event) => this.pick(section, theme, currentTarget as Element)}>
        ${unsafeHTML(pictures[index])}<span class="qz-clip">${theme.name}</span>
      </button>`;
    return html`<div class="design-themes is-wide" role="group" aria-label=${section.title} @keydown=${(event: KeyboardEvent) => focusByArrow(event, columns)}>${section.themes.map(face)}</div>`;
  }

  /** Puts on a theme. After a press of the pointer the keys are about the drawing again. */
  private pick(section: ThemeSection, theme: DesignTheme, tile: Element): void {
    if (!tile.matches(':focus-visible')) this.design.stage?.focus();
    this.wear(section, theme);
  }

  /** Only what the section owns changes, and colours that could not be read with it: others may have done something else to these elements meanwhile. */
  private wear({ owns }: ThemeSection, { els }: DesignTheme): void {
    const fields = els.map((element, index): ElementFields => {
      const isReadAnew = (key: string) => !isAlike(element, this.drawn?.selected[index], key);
      const keys = [...owns, ...['color', 'accent', 'stroke'].filter((key) => !owns.includes(key) && isReadAnew(key))];
      const own = Object.fromEntries(keys.map((key) => [key, Reflect.get(element, key)]));
      // A shift and not a position, so a move since the drawing is kept: made at y 100 and themed
      // to 96, it is -4 wherever the element stands now.
      const dy = element.y - (this.drawn?.selected[index]?.y ?? element.y);
      return { id: element.id, ...own, ...(element.type === 'text' && { h: element.h, dy }) };
    });
    this.design.stage?.change<typeof designChanges, 'applyTheme'>('applyTheme', { els: fields });
  }
}

/**
 * Compares by content: colours in the form hex6 gives them, objects as JSON, and a missing field
 * the same as null.
 */
const isAlike = (one: DesignElement, other: DesignElement | undefined, key: string) => {
  const value = (element: DesignElement | undefined) => {
    const given = element && Reflect.get(element, key);
    return JSON.stringify(hex6(given) || (given ?? null));
  };
  return value(one) === value(other);
};
