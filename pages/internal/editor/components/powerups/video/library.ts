import type { LibraryProvider } from '../../library/LibraryProvider.ts';
import { library as designs } from '../design/library.ts';

/** What can go onto the scenes of a video: all that designs have. Its templates are whole videos. */
export const library: LibraryProvider = {
  ...(designs as LibraryProvider),
  config: (comp) => ({ ...(designs as LibraryProvider).config(comp), templates: 'videomaker', dropHint: 'Drop me on the video' }),
};
