/*
 * Draws a map with emoji pins, the card of the one opened pin and a list of markers, and carries
 * out the edits made on them. Drawing reads the parsed document, while edits go through `change`
 * under the names in `markerMapChanges`. The opened marker's id and the state of the folded list
 * are view state, so methods set them first and then call `redraw`. Places that somebody types or
 * that a generated answer names are looked up with the map service before a marker is written for
 * them.
 */
import { html, nothing } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { icon } from '#common/icons.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { plainName } from '#contract/maps.ts';
import { isRecord } from '#contract/plain-data.ts';
import { type Marker, type MarkerMap, markerFace, markerMapChanges, markerName, readMarkerMap } from '#contract/powerups/marker-map.ts';
import { withProperties } from '#editor/components/base/kind.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { powerUpFont } from '../../base/PowerUp.ts';
import { parseMarkdown } from '../../markdown.ts';
import { PlanningSearch } from '../../planning/PlanningSearch.ts';
import { anchored, type Camera } from '../anchored.ts';
import { frameOfMarkers, qzZoomForType } from '../frames.ts';
import { listPanel } from '../listing.ts';
import { listing, MapPowerUp, mapDisplay } from '../MapPowerUp.ts';
import { openMarkerForm } from './marker-form.ts';

export { QZ_Maps_IDQuickSettings, QZ_Maps_IDSettings } from './panels.ts';

/**
 * The markers are kept as one JSON text. Its default is an object with an empty list and not an
 * empty string, so a new map already has a `markers` array to parse.
 */
const map = { mapsData: '{"markers":[]}', ...mapDisplay, lastMarkerEmoji: '', ...listing, esize: { width: 720, height: 420 } };

type MarkerLook = Pick<Marker, 'description' | 'emoji' | 'color'>;

/** Places on a map of the world, each with an emoji. */
export class QZ_Maps_ID extends withProperties(MapPowerUp<MarkerMap, typeof markerMapChanges>, map, powerUpFont(13)) {
  override readonly kindTitle = 'Map';
  override readonly kindIcon = 'map-pin';
  readonly mergedTexts = ['mapsData'] as const;
  readonly changes = markerMapChanges;
  readonly generating = { noun: 'map' };
  readonly search = new PlanningSearch(this, 'Search markers');
  /** The marker whose card is open. */
  private openedId = '';
  /**
   * Whether the list is folded out from its button. It affects the drawing only while
   * `showListing` is off.
   */
  private isListOpen = false;

  protected override get subject(): string {
    return 'map location';
  }

  protected read(value: unknown): MarkerMap {
    return readMarkerMap(value);
  }

  protected frameOf({ markers }: MarkerMap) {
    return frameOfMarkers(markers, this.mapType);
  }

  protected pointsOf({ markers }: MarkerMap) {
    return markers.map(({ coordinates }) => coordinates);
  }

  /**
   * The opened marker is looked up by id on each draw, so a marker that was deleted meanwhile
   * yields no card instead of a stale one. A picture gets the pins but no card.
   */
  protected overlay({ markers }: MarkerMap, camera: Camera): unknown {
    const opened = markers.find(({ id }) => id === this.openedId);
    // In lit, a part that is `nothing` removes the whole attribute, so a marker without a colour
    // gets no `style` from this template and `--color` is not set here.
    const face = (marker: Marker) =>
      html`<button class="map-anchor map-pin has-own-colors" aria-label=${markerName(marker)} style="--color: ${marker.color || nothing}" ${anchored(camera, marker.coordinates)} @click=${() => this.toggleMarker(marker.id)}>
        ${markerFace(marker)}
      </button>`;
    return [markers.map(face), opened && !this.isPicture ? this.card(opened, camera) : nothing];
  }

  private card(marker: Marker, camera: Camera): unknown {
    // `currentTarget` is set only while the event is handled, so it is read at once and passed on
    // as the element the form is anchored to.
    const edit = ({ currentTarget }: Event) => this.editMarker(marker.id, currentTarget as HTMLElement);
    return html`<div class="map-anchor map-card-place" ${anchored(camera, marker.coordinates)}>
      <div class="map-card is-control" role="dialog" aria-label=${markerName(marker)}>
        <h3><i>${markerFace(marker)}</i> ${markerName(marker)}</h3>
        ${toolButton('Close', 'x', () => this.closeCard())}
        ${marker.description ? html`<div class="map-words qz-scroll">${unsafeHTML(parseMarkdown(marker.description))}</div>` : nothing}
        ${
          this.isReadonly
            ? nothing
            : html`<footer><button class="qz-btn" @click=${edit}>${icon('pencil')}Edit</button>${toolButton('Delete', 'trash', () => this.delMarker(marker.id))}</footer>`
        }
      </div>
    </div>`;
  }

  protected override list(document: MarkerMap): unknown {
    const { title = '', markers } = document;
    // The field is given the stored title, while "Markers" is passed separately for an empty one.
    // The fallback is thus not offered as text to edit.
    const written = { label: 'Title', text: title, write: (text: string) => void this.change('settitle', { title: text }) };
    const entry = (marker: Marker) =>
      html`<li>
        <button class="map-entry" ?data-selected=${marker.id === this.openedId} @click=${() => this.navigateToMarker(marker.id)}>
          <i>${markerFace(marker)}</i><b dir="auto">${markerName(marker)}</b>${marker.description ? html`<small dir="auto">${plainWords(parseMarkdown(marker.description))}</small>` : nothing}
        </button>
      </li>`;
    const head = this.writing.title('title', written, title || 'Markers', 2);
    return listPanel({ title: head, search: this.search, items: markers, nameOf: markerName, entry, whenEmpty: 'No markers added yet' });
  }

  protected override tools(document: MarkerMap): unknown {
    // With `showListing` on, neither the button nor the folded list is returned, even if
    // `isListOpen` is still true.
    if (this.showListing) return nothing;
    const toggle = () => {
      this.isListOpen = !this.isListOpen;
      this.redraw();
    };
    return [toolButton('Marker List', 'list', toggle), this.isListOpen ? this.list(document) : nothing];
  }

  override getSaidContent(): unknown {
    // Without a document both defaults apply, and the result has no title and an empty list.
    const { title, markers = [] } = this.document ?? {};
    return { title, markers: markers.map((marker) => ({ name: markerName(marker), description: marker.description })) };
  }

  override getLayerLabel(): string {
    // `||` and not `??`, so that an empty title gives way to the kind's title too.
    return this.document?.title || this.kindTitle;
  }

  toggleMarker(id: string): void {
    // An empty id stands for no open card. With marker a open, pressing a closes its card, and
    // pressing b moves the card to b, since there is only one id.
    this.openedId = this.openedId === id ? '' : id;
    this.redraw();
  }

  private closeCard(): void {
    this.openedId = '';
    this.redraw();
  }

  /** Flies to it, as near as suits its kind, and opens its card. */
  async navigateToMarker(id: string): Promise<void> {
    const marker = this.document?.markers.find((each) => each.id === id);
    if (!marker) return;
    // The card is opened and the list folded before the flight is awaited, so both show while the
    // camera is still moving.
    this.openedId = id;
    this.isListOpen = false;
    this.redraw();
    await this.flyTo(marker.coordinates, qzZoomForType(marker.geoType));
  }

  editMarker(id: string, anchor: HTMLElement): void {
    const marker = this.document?.markers.find((each) => each.id === id);
    if (marker && !this.isReadonly) openMarkerForm(this, anchor, marker);
  }

  delMarker(id: string): void {
    // Closes whatever card is open, also when it belongs to another marker, before the marker is
    // deleted.
    this.closeCard();
    this.change('delmarker', { id });
  }

  /** Answers what is wrong; nothing once the marker is there. @public */
  addMarkerByLocation(location: string, fields: MarkerLook, applyToAll: boolean): Promise<string> {
    return this.addMarkers([location], fields, applyToAll);
  }

  /** Adds a marker for each place, as one step. The user hears which are not found; the answer tells why there is none at all. */
  async addMarkers(locations: readonly string[], fields: MarkerLook, applyToAll: boolean): Promise<string> {
    const { findMapPlaces: findPlaces } = await import('../service.ts');
    // A failed lookup becomes `undefined`, which must stay distinct from an answer with no hits,
    // because the messages below differ. Catching for each place also keeps one failure from
    // rejecting the whole `Promise.all`.
    const search = locations.map(async (location) => ({ location, places: await findPlaces(location).catch(() => undefined) }));
    const answers = await Promise.all(search);
    // Takes the first hit of each place. The default `[]` lets failed lookups drop out here like
    // empty answers: with two hits for Porto and none for a misspelt name, `found` holds one
    // entry, Porto's first hit.
    const found = answers.flatMap(({ location, places: [place] = [] }) => (place ? { location, place } : []));
    // A failure is answered only when nothing was found. If one place is found and another lookup
    // fails, the first is still added and the second is named by `tellLost`.
    if (found.length === 0 && answers.some(({ places }) => !places)) return 'Location search failed. Please retry.';
    if (found.length === 0) return `Couldn't find "${locations.join('", "')}"`;
    QZ_ChangeManager.edit(found, ({ location, place }) => {
      // The service's spelling is taken when both names are the same to `plainName`. Otherwise the
      // typed words stay as the title, even if the place found is called something else.
      const title = plainName(place.name) === plainName(location) ? place.name : location;
      this.change('addmarker', { marker: { ...fields, title, coordinates: place.coordinates, geoType: place.type }, applyToAll });
    });
    this.tellLost(locations.filter((location) => !found.some((each) => each.location === location)));
    void this.resetZoom();
    return '';
  }

  protected override followChange(name: keyof typeof markerMapChanges, { markers }: MarkerMap): void {
    // New markers are expected at the end of the list. The face of the last one is remembered, and
    // the form proposes it for the next marker; the empty object covers a list without markers.
    if (name === 'addmarker') this.lastMarkerEmoji = markerFace(markers.at(-1) ?? {});
  }

  /** The answer names places; those that are new are looked up. */
  protected async findGenerated({ title, markers }: Readonly<Record<string, unknown>>): Promise<(() => void) | undefined> {
    if (!Array.isArray(markers)) return undefined;
    const { findMapPlaces: findPlaces } = await import('../service.ts');
    const lost: string[] = [];
    // The lookups run together, but `Promise.all` keeps the order of the answer, so the markers do
    // too. `lost` is filled in the order in which lookups finish.
    const found = await Promise.all(
      markers.filter(isRecord).map(async ({ place: wanted, ...marker }) => {
        // An entry with coordinates and no `place` is to stay where it is, so it needs no lookup.
        if (marker.coordinates && !wanted) return marker;
        const name = String(marker.title ?? '');
        const [place] = await findPlaces(String(wanted || name)).catch(() => []);
        if (!place) lost.push(String(wanted || name));
        // One that was to lie elsewhere stays.
        if (!place) return marker.coordinates ? marker : undefined;
        // "Porto, Portugal" was for the search.
        const title = wanted ? name : name.split(',')[0];
        // The order of the spread decides who wins: an id in the answer replaces the fresh one,
        // while the title, coordinates and type worked out here replace those of the answer.
        return { id: crypto.randomUUID(), ...marker, title, coordinates: place.coordinates, geoType: place.type };
      }),
    );
    const known = found.filter((marker) => marker !== undefined);
    const generated = known.length > 0 ? this.readText(JSON.stringify({ title, markers: known })) : undefined;
    if (!generated) throw new Error('None of the generated places could be found.');
    // The map is changed only when the caller runs this function, so a lookup that fails before
    // leaves the present markers as they are.
    return () => {
      this.change('genmaps', generated);
      this.tellLost(lost);
      void this.resetZoom();
    };
  }

  override pressMap(): void {
    this.closeCard();
  }

  override escape(): boolean {
    // Noted before the state is cleared. `search.end()` stands on the left of `||` so that the
    // search ends even when a card or the list was open.
    const wasOpen = this.openedId !== '' || this.isListOpen;
    this.isListOpen = false;
    this.closeCard();
    return this.search.end() || wasOpen;
  }

  override stopInteract(): void {
    this.isListOpen = false;
    this.search.clear();
    this.closeCard();
    super.stopInteract();
  }
}
