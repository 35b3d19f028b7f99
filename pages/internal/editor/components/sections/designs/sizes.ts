/*
 * Holds two fixed lists of named sizes, one for screens and one for posts and pages, from which a
 * toolbar such as the wireframe's takes its choice.
 */
import type { IconName } from '#common/icons.ts';

export interface FrameSize {
  readonly label: string;
  readonly width: number;
  readonly height: number;
  readonly icon: IconName;
}

/**
 * Keeps each row below to one line, and has the compiler refuse an icon that IconName does not
 * know.
 */
const size = (label: string, width: number, height: number, icon: IconName): FrameSize => ({ label, width, height, icon });

export const screenSizes: readonly FrameSize[] = [
  size('Phone', 390, 844, 'device-mobile'),
  size('Small phone', 360, 640, 'device-mobile'),
  size('Tablet', 834, 1112, 'device-tablet'),
  size('Desktop', 1280, 800, 'device-desktop'),
  size('Large desktop', 1440, 900, 'device-desktop'),
  size('Watch', 198, 242, 'device-watch'),
];

export const postSizes: readonly FrameSize[] = [
  size('Square post', 1080, 1080, 'photo'),
  size('Portrait post', 1080, 1350, 'photo'),
  size('Story', 1080, 1920, 'photo'),
  size('Slide', 1280, 720, 'presentation'),
  size('A4 page', 794, 1123, 'file'),
  size('Poster', 900, 1200, 'file'),
];
