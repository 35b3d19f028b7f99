import type { EditorController } from '../canvas/EditorController.ts';

/** The view that the project was made for, which its editors see first. */
export function opensOn({ projectObj, EDITOR }: EditorController, view: 'sitemap' | 'styleguide'): boolean {
  if (!EDITOR || qz_main.RENDER) return false;
  try {
    return JSON.parse(projectObj?.options || '{}').opensOn === view;
  } catch {
    return false;
  }
}
