/*
 * Lists the applications that come with the service, each with its HTML page as text. The library
 * compares these pages with its stored versions when it starts. The picture tools are put into
 * their page by a function, so that a `$` in them is taken literally.
 */
import { crewdeckId, imageEditorId } from '#contract/artifact-library.ts';
import { pictureTools } from '#contract/picture-tools.ts';

/**
 * Eager, so the texts are there at once and the list needs no waiting.
 */
const pages = import.meta.glob<string>('./*.html', { eager: true, query: '?raw', import: 'default' });

interface Shipped {
  readonly id: string;
  readonly page: string;
  readonly name: string;
  readonly description: string;
  readonly tags: readonly string[];
  readonly category: string;
  /** Others are only opened from the board. */
  readonly isListed: boolean;
}

/** The applications that come with the service. */
export const shipped: readonly Shipped[] = [
  {
    id: imageEditorId,
    page: (pages['./image-editor.html'] ?? '').replace('(pictureTools)', () => `(${pictureTools})`),
    name: 'Image Editor',
    description: 'Crop, flip and grey a picture of the board.',
    tags: ['picture', 'photo', 'crop'],
    category: 'media',
    isListed: false,
  },
  {
    id: crewdeckId,
    page: pages['./crewdeck.html'] ?? '',
    name: 'Crewdeck',
    tags: ['video', 'youtube', 'watch', 'together'],
    category: 'media',
    isListed: true,
    description: 'Watch a video together: one of you leads, and everybody sees the same moment.',
  },
];
