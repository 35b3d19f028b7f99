import type { OpenProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { PublicView } from '#contract/records/SharingRecord.ts';
import { addressPart, writeAddress } from '../canvas/view/address.ts';
import { ServiceStore } from '../store/ServiceStore.ts';
import { goOnWithMark } from '../window/opening-picture.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** The views that a link opens on, with the buttons of their modes. */
const modes: Record<string, string> = { comments: 'qzNavCommentsBtn', docs: 'qzNavDocsBtn' };

/** The editor in a visitor's browser: it shows what is saved, also while they look, without the application, an account or anybody's name. */
export async function openPublicView(
  main: QZ_Main,
  { id, company, urlview, isEmbedded }: PublicView,
  project: Promise<OpenProjectRecord>,
): Promise<void> {
  const editor = main.editorController;
  const options = new URLSearchParams(location.search);
  const pageId = options.get('pageid');
  const isAtStart = !addressPart('page');
  const showsPages = !isEmbedded || options.get('showpages') === 'true';
  const features = editor.features.filter(({ isPublic }) => isPublic);
  const loadPictureViewer = () => import('#subjects/picture-viewer/QZ_PictureViewer.ts');
  Object.assign(main, { PUBLIC: true, VIEWER: true, loadPictureViewer });
  editor.features = showsPages ? features : features.map(({ panel: _, ...feature }) => feature);
  goOnWithMark();
  if (pageId && isAtStart) writeAddress({ page: pageId });
  if (editor.isOnPhone) {
    // The open list of pages would leave no room for the page.
    writeAddress({ sidebar: 'off' });
    editor.isBarWanted = isEmbedded || qz_main.IDEAMODE === true;
  }

  await main.onLoadInterface(new ServiceStore(id, company, project));
  void import('../room/follow-saved.ts').then(({ followSaved }) => followSaved(editor));
  if (!editor.pageloaded) return;
  const zoom = Number(options.get('zoom'));
  if (zoom > 0) {
    editor.zoomTo(Math.min(zoom, 100) / 100);
    editor.fitted = 'all';
  }
  if (!isAtStart || isEmbedded) return;
  const mode = editor.modes.find((each) => each.id === modes[urlview]);
  if (mode) await editor.switchMode(mode);
  if (urlview === 'grid' || urlview === 'map' || urlview === 'workflow')
    await (await editor.use('pageController'))?.openPageGrid(urlview === 'map' ? 'sitemap' : urlview);
}
