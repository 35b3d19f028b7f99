/*
 * Draws a map of coloured regions with its legend, list and card, and carries out edits, pasted
 * rows and generated answers. Outlines are loaded by `loadOutlines` and read with `regionOutline`,
 * which gives `undefined` for one that is not loaded and `null` for a region that is not on the
 * map. Drawing takes the outlines at hand and asks for the others in the background, while adding
 * and renaming wait for the lookup and write only regions that were found. `opened` holds the
 * region whose card shows, and it is changed through `openCard` so that a redraw follows.
 */
import './regions.css';
import { html, nothing } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import type { LngLat, RegionFeature } from '#contract/maps.ts';
import { recordsOf } from '#contract/powerups/planning.ts';
import { defaultFill } from '#contract/powerups/region-colors.ts';
import {
  findRegion,
  lightRegionColors,
  MAX_PASTE_ROWS,
  type NewRegion,
  parsePaste,
  parseRow,
  type Region,
  type RegionMap,
  readRegionMap,
  regionColors,
  regionEntry,
  regionKey,
  regionMapChanges,
  withRegionIds,
} from '#contract/powerups/region-map.ts';
import { withProperties } from '#editor/components/base/kind.ts';
import { powerUpFont } from '../../base/PowerUp.ts';
import { PlanningSearch } from '../../planning/PlanningSearch.ts';
import type { Camera } from '../anchored.ts';
import type { MapLook } from '../engine.ts';
import { frameOfRegion, frameOfRegions } from '../frames.ts';
import { listPanel } from '../listing.ts';
import { listing, MapPowerUp, mapDisplay } from '../MapPowerUp.ts';
import { recolor } from '../recolor.ts';
import { drawLegend } from './draw-legend.ts';
import { loadOutlines, regionOutline } from './outlines.ts';
import { regionCard } from './region-card.ts';

export { QZ_MapRegions_IDQuickSettings, QZ_MapRegions_IDSettings } from './panels.ts';

const map = {
  regionsData: '{"regions":[]}',
  ...mapDisplay,
  showLegend: true,
  ...listing,
  esize: { width: 720, height: 420 },
};

/** Countries, states and other regions, filled with colours. */
export class QZ_MapRegions_ID extends withProperties(MapPowerUp<RegionMap, typeof regionMapChanges>, map, powerUpFont(13)) {
  override readonly kindTitle = 'Region map';
  override readonly kindIcon = 'world';
  readonly mergedTexts = ['regionsData'] as const;
  readonly changes = regionMapChanges;
  readonly generating = {
    noun: 'region map',
    hint: 'Prompt to generate a new region map',
    changeHint: 'Prompt to modify current region map',
  };
  readonly search = new PlanningSearch(this, 'Search regions');
  /** The region whose card is open, and where it was pressed. */
  private opened: { readonly name: string; readonly at: LngLat; readonly isEdited?: boolean } | undefined;
  /**
   * The features handed out last and the key they were built for. The same array is returned until
   * the key changes.
   */
  private shown: { readonly key: string; readonly features: readonly RegionFeature[] } = { key: '', features: [] };
  /** The regions whose outlines were asked for last, and when: a service that fails is asked again after a while. */
  private asked = { names: '', at: 0 };

  override withIds(value: unknown): unknown {
    return withRegionIds(value);
  }

  protected read(value: unknown): RegionMap {
    return readRegionMap(value);
  }

  protected frameOf(document: RegionMap) {
    return frameOfRegions(this.featuresOf(document), document.level);
  }

  /**
   * A region map has no points of its own; `frameOf` works from the outlines instead.
   */
  protected pointsOf(): readonly LngLat[] {
    return [];
  }

  protected override look(document: RegionMap): MapLook {
    // Keyed by the same name that the features carry as `_name`. A new colour changes only this
    // object: colour is not part of the key in `featuresOf`, so the features are not built again.
    const colors = Object.fromEntries(document.regions.map(({ name, color }) => [name, color || defaultFill]));
    return { ...super.look(document), regions: this.featuresOf(document), colors };
  }

  /** The outlines of the regions that are there already; the others are asked for. */
  private featuresOf({ regions, level }: RegionMap): readonly RegionFeature[] {
    // Leaves out both regions still to be loaded and those known not to be on the map.
    const present = regions.flatMap((region) => {
      const outline = regionOutline(region, level);
      return outline ? [{ region, outline }] : [];
    });
    // Covers what decides the features: the map's level and the name and level of each region
    // drawn. When an outline arrives its region joins `present`, so the key changes and the
    // features are rebuilt.
    const key = JSON.stringify([level, present.map(({ region }) => [region.name, region.level])]);
    if (key !== this.shown.key) {
      const features = present.map(({ region, outline }) => ({ ...outline, properties: { _name: region.name } }));
      this.shown = { key, features };
    }
    // Only `undefined` counts as missing. Treating `null` the same would ask again and again for a
    // region that is not on the map.
    const missing = regions.filter((region) => regionOutline(region, level) === undefined);
    const names = missing.map(regionKey).join();
    // Each draw comes through here, so the same names are not asked for again within ten seconds.
    // A draw 4 seconds after the request starts nothing, one after 11 seconds asks again, and a
    // different set of missing names is asked for at once.
    if (names && (names !== this.asked.names || Date.now() - this.asked.at > 10_000)) {
      this.asked = { names, at: Date.now() };
      this.wait(loadOutlines(missing, level).then(() => this.showLoaded()));
    }
    return this.shown.features;
  }

  protected overlay(document: RegionMap, camera: Camera): unknown {
    // Looked up by name on each draw, so the card goes away when its region is deleted.
    const region = this.opened && findRegion(document, this.opened.name);
    const card = this.opened && region && !this.isPicture && regionCard(this, region, this.opened, camera);
    // `card` may be `false` or `undefined`, and lit would print `false` as text.
    return [this.showLegend ? drawLegend(this, document) : nothing, card || nothing];
  }

  titleField(name: string, { title }: RegionMap): unknown {
    const write = (text: string) => void this.change('settitle', { title: text });
    return this.writing.title(name, { label: 'Title', text: title, write }, title, 2);
  }

  protected override list(document: RegionMap): unknown {
    return listPanel({
      title: this.titleField('title', document),
      search: this.search,
      items: document.regions,
      nameOf: ({ name }: Region) => name,
      entry: (region: Region) => this.row(region, document.level),
      whenEmpty: 'No regions added yet',
    });
  }

  private row(region: Region, level: string): unknown {
    const { name, value, color = defaultFill } = region;
    const write = (text: string) => void this.editRegionEntry(name, text);
    // While this row is being edited the field takes the place of the whole row. The key must be
    // the same text that the Edit button passes to `writing.start`, or the button would open
    // nothing.
    const field = this.writing.field(`region ${region.id}`, { label: 'Place name, value', text: regionEntry(region), write });
    if (field) return html`<li>${field}</li>`;
    const swatch = this.isReadonly
      ? html`<i class="map-swatch" style="--color: ${color}"></i>`
      : html`<button class="map-swatch" aria-label="Colour of ${name}" style="--color: ${color}" @click=${(event: Event) => this.openRecolor(name, event.currentTarget as HTMLElement)}></button>`;
    const actions = html`<span class="map-row-tools">
      ${toolButton('Edit', 'pencil', () => this.writing.start(`region ${region.id}`))}${toolButton('Delete', 'trash', () => this.deleteRegion(name))}
    </span>`;
    return html`<li class="map-row">
      ${swatch}<button class="map-entry map-row-name" @click=${() => this.navigateToRegion(name)}>
        <b dir="auto">${name}</b>${regionOutline(region, level) === null ? html`<small>Not on the map</small>` : nothing}<span>${value ?? nothing}</span></button
      >${this.isReadonly ? nothing : actions}
    </li>`;
  }

  override getSaidContent(): unknown {
    const { title, legend, regions = [] } = this.document ?? {};
    // A region "France" with the value 12 reads "France: 12", and without a value just "France".
    return { title, legend, regions: regions.map(({ name, value }) => [name, value].filter((each) => each !== undefined).join(': ')) };
  }

  override getLayerLabel(): string {
    // A map without regions goes by its kind, even if it has a title.
    return this.document?.regions.length ? this.document.title : this.kindTitle;
  }

  async navigateToRegion(name: string): Promise<void> {
    const { document } = this;
    // Each step passes on an empty result, so the camera stays where it is when the document, the
    // region or its outline is missing. The region's own level goes before that of the map.
    const region = document && findRegion(document, name);
    const outline = region && regionOutline(region, document.level);
    const frame = outline && frameOfRegion([outline], region.level ?? document.level);
    if (frame) await this.flyToFrame(frame, 700);
  }

  openRecolor(name: string, swatch: HTMLElement): void {
    const region = this.document && findRegion(this.document, name);
    if (!region || this.isReadonly) return;
    // Colours being tried go through `preview`, and only the last one reaches `change`, when the
    // picker closes. If none was tried, nothing is written.
    recolor(swatch, {
      label: `Colour of ${name}`,
      color: region.color || defaultFill,
      palette: [...regionColors, ...lightRegionColors],
      preview: (color) => this.preview('editregion', { name, region: { color } }),
      write: (color) => void this.change('editregion', { name, region: { color } }),
    });
  }

  deleteRegion(name: string): void {
    // Compared by key and not by plain text, the way regions are matched elsewhere in this class.
    if (this.opened && regionKey({ name: this.opened.name }) === regionKey({ name })) this.closeCard();
    this.change('deleteregion', { name });
    // Read after the change, so this sees the list without the deleted region. The view is reset
    // only when the last region is gone.
    if (this.document?.regions.length === 0) void this.resetZoom();
  }

  /** Adds one region for each line. Answers what is wrong; nothing once they are there. */
  async addRegions(text: string, level: string): Promise<string> {
    const { rows, skipped, isTruncated } = parsePaste(text);
    if (rows.length === 0) return 'No valid rows. Use one "region, value" per line.';
    // `undefined` means that the lookup itself failed, an empty array that it worked and found
    // nothing. The two get different messages, so the first is tested before the length.
    const found = await this.onlyFound(rows, level);
    if (!found) return 'The regions could not be looked up. Please retry.';
    // `includes` compares objects, which works because `onlyFound` returns the very rows it was
    // given.
    const lost = rows.filter((row) => !found.includes(row)).map(({ name }) => `"${name}"`);
    if (found.length === 0) return `Couldn't find ${lost.slice(0, 3).join(', ')}`;
    this.change('addregions', { regions: found, level });
    // With seven regions lost, five are named, followed by "and 2 more". Conditions that do not
    // apply give `false` and are filtered out.
    const notes = [
      skipped > 0 && `${skipped} blank/invalid row(s) skipped`,
      isTruncated && `only first ${MAX_PASTE_ROWS} kept`,
      lost.length > 0 && `couldn't find ${lost.slice(0, 5).join(', ')}${lost.length > 5 ? ` and ${lost.length - 5} more` : ''}`,
    ].filter(Boolean);
    this.showNotice(notes.join('; '), isTruncated);
    void this.resetZoom();
    return '';
  }

  /** Takes what somebody has written for a region: its name, and its value after a comma. */
  async editRegionEntry(name: string, text: string): Promise<void> {
    const { document } = this;
    const region = document && findRegion(document, name);
    const entry = parseRow(text);
    if (!region || !entry.name) return;
    // Only another key makes it another region, which then needs the check for duplicates and a
    // lookup. A new value, or a spelling with the same key, is written without asking the service.
    const isRenamed = regionKey(entry) !== regionKey(region);
    const level = region.level ?? document.level;
    if (isRenamed && findRegion(document, entry.name)) return this.showNotice(`"${entry.name}" is on the map already`);
    if (isRenamed) {
      // Looked up at the level the region has now, so renaming does not move it to the map's
      // level.
      const found = await this.onlyFound([{ ...entry, level }], level);
      if (!found) return this.showNotice('The region could not be looked up. Please retry.', true);
      if (found.length === 0) return this.showNotice(`Couldn't find "${entry.name}"`, true);
    }
    // Only what was changed here: somebody else may have changed the rest meanwhile.
    const fields = { ...(entry.name !== region.name && { name: entry.name }), ...(entry.value !== region.value && { value: entry.value }) };
    if (Object.keys(fields).length > 0) this.change('editregion', { name, region: fields });
    // Carries the open card over to the new name. Otherwise `overlay` would look for the old one,
    // and the card could vanish.
    if (this.opened && regionKey(this.opened) === regionKey(region)) this.openCard({ ...this.opened, name: entry.name, isEdited: false });
  }

  /** The rows whose regions are on the map; nothing when the service does not answer. */
  private async onlyFound<Row extends NewRegion>(rows: readonly Row[], level: string): Promise<Row[] | undefined> {
    // A failed load is turned into `undefined` here, so callers need no `catch` of their own.
    try {
      await loadOutlines(rows, level);
    } catch {
      return undefined;
    }
    // Keeps the same row objects in their order. Rows whose outline is `null` or still `undefined`
    // drop out.
    return rows.filter((row) => regionOutline(row, level));
  }

  /** The map that is there stays until the regions of the new one are found. In one that was changed these are only the new ones. */
  protected async findGenerated({ isChanged, shades, ...generated }: Readonly<Record<string, unknown>>): Promise<(() => void) | undefined> {
    // Kept beside the parsed document because `before` needs the ids as they were given. It finds
    // them by position, so both lists have to run in the same order.
    const given = recordsOf(generated.regions);
    const document = this.readText(JSON.stringify({ ...generated, regions: given }));
    if (!document) return undefined;
    // In a changed map the regions already there need no lookup. For a new map the set is empty,
    // so all of its regions are looked up.
    const present = new Set(isChanged ? this.document?.regions.map(regionKey) : []);
    const wanted = document.regions.filter((region) => !present.has(regionKey(region)));
    // The lookup is skipped only when a changed map brings no new regions. The empty array then
    // means that nothing was left to find, not that the service failed.
    const found = wanted.length > 0 || !isChanged ? await this.onlyFound(wanted, document.level) : [];
    const isFound = (region: Region) => present.has(regionKey(region)) || found?.includes(region);
    // One with a name that no region has stays what it was.
    const before = (at: number) => (isChanged ? this.document?.regions.find(({ id }) => id === Object(given[at]).id) : undefined);
    // If "France" was renamed to something that is not found, the old "France" with the same id
    // takes its place. A region that is not found and has no predecessor is dropped, as `flatMap`
    // adds nothing for an empty array.
    const regions = document.regions.flatMap((region, at) => (isFound(region) ? region : (before(at) ?? [])));
    // Gives up when the service did not answer, when new regions were wanted and none was found,
    // or when a new map would be empty. A changed map may end up empty, since all its regions may
    // have been removed.
    if (!found || (wanted.length > 0 && found.length === 0) || !(isChanged || regions.length > 0))
      throw new Error('None of the generated regions could be found.');
    return () => {
      const { title } = document;
      // A changed map passes on only its title, its regions and any `shades` that are text. A new
      // one passes on the whole document that was read.
      if (isChanged) this.change('rewrite', { title, regions, ...(typeof shades === 'string' && { shades }) });
      else this.change('genmapregions', { ...document, regions });
      this.tellLost(wanted.filter((region) => !found.includes(region)).map(({ name }) => name));
      void this.resetZoom();
    };
  }

  override pressMap(at: LngLat, name: string | undefined): void {
    // A press beside the regions or on the one already open closes the card. Another region opens
    // its card at the pressed point.
    const isSame = name === undefined || (this.opened && regionKey(this.opened) === regionKey({ name }));
    this.openCard(isSame ? undefined : { name, at });
  }

  openCard(opened: typeof this.opened): void {
    this.opened = opened;
    this.redraw();
  }

  closeCard(): void {
    this.openCard(undefined);
  }

  override escape(): boolean {
    // Noted before the card is closed. The search is ended first in the answer, so it ends even if
    // a card was open.
    const wasOpen = this.opened !== undefined;
    this.closeCard();
    return this.search.end() || wasOpen;
  }

  override stopInteract(): void {
    // The search and the card are cleared before the base class ends the interaction.
    this.search.clear();
    this.closeCard();
    super.stopInteract();
  }
}
