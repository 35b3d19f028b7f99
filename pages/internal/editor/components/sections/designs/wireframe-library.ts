/*
 * Supplies the library panel of a wireframe with components, kits and icons, and places what is
 * chosen. Items carry small payloads of names and ids; place looks the full item up again in the
 * source it was listed from, either the built-in groups of the palette or a kit. Kits and their
 * drawn pictures are kept in maps at module level, so that list, place and face share one fetch
 * for a pack.
 */
import { QZ_PackManager } from '#common/managers.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { Point } from '#common/utils/geometry.ts';
import { assetPath } from '#contract/artwork.ts';
import type { SavedComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import type { QZ_ComponentItem } from '../../base/family.ts';
import type { LibraryItem, LibraryProvider } from '../../library/LibraryProvider.ts';
import { listArtworkItems, packsOf, placeArtwork } from '../artwork-items.ts';
import { placeInFrame } from '../place-in-frame.ts';
import { wireframeItems } from './added-items.ts';
import type { QZ_WireframeLite_ID } from './QZ_WireframeLite_ID.ts';

/** A component by its kind, or by its id in a pack. */
interface Component {
  readonly n: string;
  readonly pack: boolean;
  readonly db: boolean;
  readonly packid?: string;
  readonly masterclient?: string;
  readonly packsource?: { readonly packid: string; readonly clientid: string } | undefined;
}

/**
 * The field icon is what tells this payload from a Component: face and place test for its
 * presence, so a Component must never get a field of that name.
 */
interface Icon {
  readonly icon: true;
  readonly pack: string;
  readonly n: string;
  readonly l: string;
}

/** The packs of the store that have screens, in the order in which they are offered. */
const UI_PACKS: readonly { readonly id: string; readonly name: string; readonly packId?: string }[] = [
  { id: 'featured', name: 'Featured' },
  { id: 'elements', name: 'All elements' },
  { id: 'mobile-kit', name: 'Mobile kit', packId: 'mobile-kit' },
  { id: 'webapp-kit', name: 'Web app kit', packId: 'webapp-kit' },
  { id: 'website-kit', name: 'Website kit', packId: 'website-kit' },
  { id: 'dashboard-kit', name: 'Dashboard kit', packId: 'dashboard-kit' },
];

/** The groups of the palette with components for a screen. */
const screenGroups = new Set([
  'Text and shapes',
  'Form controls',
  'Navigation',
  'Lists and containers',
  'Indicators',
  'Images and web',
  'Grid and charts',
]);

const iconPacks = packsOf('icons');

/** The controls of screens, the kits of the store, and icons. They lie on the page inside the frame. */
export const library: LibraryProvider<QZ_WireframeLite_ID, Component | Icon> = {
  // Signed-out users get just the two packs without a packId, 'featured' and 'elements'. The
  // session is read on every call, so the list follows a sign-in once config is asked again.
  config: ({ lastIconPack }) => ({
    tabs: [
      {
        id: 'components',
        label: 'Components',
        searchPlaceholder: 'Search components',
        // A file of this machine needs no account, but the kits do.
        packs: UI_PACKS.filter(({ packId }) => !packId || QZ_UserSession.isSignedIn()).map(({ id, name, packId }) => ({
          id,
          name,
          icon: packId ? kitPicture(packId) : 'images/editor/category/featured.png',
        })),
        tile: { size: [104, 88], hasCaption: true },
      },
      {
        id: 'icons',
        label: 'Icons',
        searchServer: true,
        searchPlaceholder: 'Search icons',
        packs: iconPacks,
        savedPack: lastIconPack,
        tile: { size: [40, 40], hasCaption: false },
      },
    ],
    leadingPack: 'featured',
    dropHint: 'Drop me on the screen',
  }),

  // Goes through wireframeItems first, so the result has their order and not that of the palette.
  // A kind that the palette lacks is left out without an error.
  async commonItems() {
    const all = Object.values(await elements()).flat();
    return wireframeItems.flatMap(({ kind }) => all.filter(({ n }) => n === kind).map((item) => kindItem(item)));
  },

  async list(_comp, request) {
    if (request.tab === 'icons') {
      const payloadOf = ({ setid, n, l }: { setid: string; n: string; l: string }): Icon => ({ icon: true, pack: setid, n, l });
      return { items: await listArtworkItems('icons', iconPacks, request, payloadOf) };
    }
    if (request.pack !== 'elements') return { items: (await kit(request.pack)).map(kitItem) };
    // The names must match those of the built-in groups letter for letter; a group that is renamed
    // there drops out of this list silently.
    const groups = Object.entries(await elements()).filter(([name]) => screenGroups.has(name));
    return { items: groups.flatMap(([name, items]) => items.map((item) => kindItem(item, name))) };
  },

  face: (payload) => ('icon' in payload ? '' : pictureOf(payload)),

  // An icon needs no palette and is placed at once. For a component, the pointer state is checked
  // after the awaits, because it can change while the kit and the component load. An item that is
  // no longer offered places nothing.
  async place(comp, payload, at?: Readonly<Point>) {
    if ('icon' in payload) return placeArtwork(comp, 'icons', assetPath('icons', payload.pack, payload.n), payload.l, at);
    const palette = await qz_main.editorController?.use('componentList');
    const offered = payload.pack ? await kit(payload.packid) : Object.values(await elements()).flat();
    const item = offered.find(({ n }) => n === payload.n);
    const placeable = item && (await palette?.load(item));
    if (placeable && palette?.editor.isHandlingPointer) placeInFrame(palette.editor, comp, placeable, at);
  },
};

/**
 * Without an editor controller or palette this gives an empty record, so callers list nothing
 * instead of failing.
 */
const elements = async (): Promise<Readonly<Record<string, readonly QZ_ComponentItem[]>>> =>
  (await qz_main.editorController?.use('componentList'))?.builtInGroups('featured') ?? {};

function kindItem({ n, l, outline = '', solid = '' }: QZ_ComponentItem, group = ''): LibraryItem<Component> {
  const thumb = `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="56" viewBox="0 0 96 56" fill="none" stroke="currentColor"><path fill="currentColor" stroke="none" d="${solid}"/><path d="${outline}"/></svg>`;
  return { label: l, thumb, group, payload: { n, pack: false, db: false } };
}

/**
 * Holds the promises and not their results, so that callers who ask while a fetch is still running
 * share it.
 */
const kits = new Map<string, Promise<SavedComponentRecord[]>>();

/** Fetched once for a window; after a failure, again. */
function kit(id = ''): Promise<SavedComponentRecord[]> {
  const request = kits.get(id) ?? QZ_PackManager.listComponents(QZ_UserSession.getUser(), id);
  kits.set(id, request);
  // Only forgets the failed request. The caller gets the original promise, so the failure still
  // reaches it.
  request.catch(() => kits.delete(id));
  return request;
}

/**
 * The group is made from the filter: 'list-views' becomes 'List views', with just the first letter
 * raised.
 */
function kitItem({ n, l, packid, masterClientid, filter, thumbnail }: SavedComponentRecord): LibraryItem<Component> {
  const packsource = { packid, clientid: masterClientid };
  // The id of a filter is its name in small letters.
  const group = filter.replaceAll('-', ' ').replace(/^./, (letter) => letter.toUpperCase());
  return { label: l, thumb: thumbnail, group, payload: { n, pack: true, db: false, packid, masterclient: masterClientid, packsource } };
}

const pictures = new Map<string, HTMLElement>();

/** The picture of a component: the component itself, drawn small. */
function pictureOf({ n, packid }: Component): HTMLElement {
  // Two packs may use the same name for different components, so the pack is part of the key.
  const key = `${packid}/${n}`;
  const known = pictures.get(key);
  if (known) return known;
  const element = document.createElement('div');
  const draw = async () => {
    const [palette, items] = await Promise.all([qz_main.editorController?.use('componentList'), kit(packid)]);
    const item = items.find((each) => each.n === n);
    if (palette && item) element.append(palette.pictureOf(item));
  };
  // The element is handed out empty and filled once the kit has come. A rejection is handled only
  // after the running code has ended, so the entry set on the next line is there before it can be
  // deleted, and a later call draws anew.
  draw().catch(() => pictures.delete(key));
  pictures.set(key, element);
  return element;
}

const kitPicture = (id: string) => `${QZ_Global.getS3CdnURL()}app/lattico/uipack/${id}/preview/thumb/${id}.png`;
