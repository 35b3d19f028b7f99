/*
 * Holds the table of what clips can become and gives an editor the entries that apply to it.
 * `targetsOf` filters the table by the kind of editor and by file mode, then wraps each entry that
 * is left. The wrapped `bring` takes the page that is open at that moment, adds the editor and the
 * pictures, and calls the entry's own `bring`, which imports the module that does the work.
 */
import type { Clip } from '#contract/clips.ts';
import type { ClipTarget, ClipTargets, WantedClips } from '#subjects/clips/targets.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { ClipPictures } from './ClipPictures.ts';

export interface ClipsForPage extends WantedClips {
  readonly editor: EditorController;
  readonly pictures: ClipPictures;
  readonly page: QZ_Page;
}

type Editor = 'wireframe' | 'mindcove';

/**
 * `bring` is left out and declared anew because the entries need `ClipsForPage`, while callers
 * pass only `WantedClips`; the wrapper in `targetsOf` bridges the two.
 */
interface EditorTarget extends Omit<ClipTarget, 'bring'> {
  /** The editors that offer the target. */
  readonly editors: readonly Editor[];
  /** A model writes it, or it needs files that last longer than an unpacked project. */
  readonly notInFile?: true;
  /** Loads its code when it is first wanted. */
  bring(wanted: ClipsForPage): Promise<readonly Clip[]>;
}

/**
 * These are functions so that nothing is loaded with the table. Later calls get the module that is
 * already loaded.
 */
const wireframes = () => import('./bring-wireframes.ts');
const screens = () => import('./bring-screens.ts');
const cards = () => import('./bring-cards.ts');
const texts = () => import('./bring-texts.ts');

/** A page that is laid out anew, with or without its pictures. */
const screen = { needs: 'paint', content: true, images: true } as const;
/** What a page says. */
const words = { needs: 'html', content: true } as const;

/**
 * The keys are what callers look targets up by, and `hifi` of the first entry names the key of the
 * second, so a renamed key has to change there too. `targetsOf` keeps the order of the entries.
 */
const targets: Readonly<Record<string, EditorTarget>> = {
  wireframe: {
    ...screen,
    label: 'Wireframe',
    editors: ['mindcove'],
    hifi: 'wireframehifi',
    bring: async (wanted) => (await wireframes()).bringWireframes(wanted, false),
  },
  wireframehifi: {
    ...screen,
    label: 'Wireframe',
    editors: ['mindcove'],
    bring: async (wanted) => (await wireframes()).bringWireframes(wanted, true),
  },
  screen: {
    ...screen,
    label: 'Wireframe',
    editors: ['wireframe'],
    sketchy: true,
    bring: async (wanted) => (await screens()).bringScreens(wanted),
  },
  screens: {
    ...screen,
    label: 'Wireframes, a page each',
    editors: ['wireframe'],
    sketchy: true,
    // Calls the same function as `screen`; only the second argument sets the two apart.
    bring: async (wanted) => (await screens()).bringScreens(wanted, true),
  },
  image: {
    label: 'Picture',
    editors: ['mindcove', 'wireframe'],
    needs: 'image',
    bring: async (wanted) => (await cards()).bringPictures(wanted),
  },
  moodboard: {
    label: 'Mood board',
    editors: ['mindcove'],
    needs: 'paint',
    content: true,
    bring: async (wanted) => (await import('./bring-mood-board.ts')).bringMoodBoard(wanted),
  },
  link: {
    label: 'Link',
    editors: ['mindcove', 'wireframe'],
    needs: 'html',
    bring: async (wanted) => (await cards()).bringLinks(wanted),
  },
  document: {
    ...words,
    label: 'Document',
    editors: ['mindcove'],
    bring: async (wanted) => (await texts()).bringDocuments(wanted),
  },
  notes: {
    ...words,
    label: 'Notes by AI',
    editors: ['mindcove'],
    notInFile: true,
    bring: async (wanted) => (await texts()).bringAnswers(wanted, 'notes', 'Notes with the main points of this page, by topic'),
  },
  mindmap: {
    ...words,
    label: 'Mind map by AI',
    editors: ['mindcove'],
    notInFile: true,
    bring: async (wanted) => (await texts()).bringAnswers(wanted, 'mindmap', 'Mind map of this page'),
  },
  video: {
    label: 'Video',
    editors: ['mindcove', 'wireframe'],
    needs: 'video',
    bring: async (wanted) => (await import('./bring-recordings.ts')).bringRecordings(wanted),
  },
  videomaker: {
    label: 'Video to edit',
    editors: ['mindcove', 'wireframe'],
    needs: 'video',
    notInFile: true,
    bring: async (wanted) => (await import('./bring-recordings.ts')).bringVideos(wanted),
  },
};

export function targetsOf(editor: EditorController, kind: Editor, pictures: ClipPictures): ClipTargets {
  // In file mode a mindcove loses `notes`, `mindmap` and `videomaker`, and a wireframe only
  // `videomaker`. Entries without `notInFile` pass in either case.
  const offered = Object.entries(targets).filter(
    ([, { editors, notInFile }]) => editors.includes(kind) && !(notInFile && qz_main.FILEMODE),
  );
  const bringing = (target: EditorTarget): ClipTarget => ({
    ...target,
    // Clips come to the page that was open when they were asked for, also if the user goes to another one.
    async bring(wanted) {
      // Read at the call and not when the targets were made, so a change of role or page in
      // between counts.
      const { EDITOR, page } = editor;
      // An empty list says that no clip was brought; the module of the target is not even loaded.
      if (!EDITOR || !page) return [];
      // The editor's own values come after the spread, so nothing in `wanted` can take their
      // place.
      return target.bring({ ...wanted, editor, pictures, page });
    },
  });
  return Object.fromEntries(offered.map(([key, target]) => [key, bringing(target)]));
}
