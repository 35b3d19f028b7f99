import './file-drop.css';
import { html, type TemplateResult } from 'lit';
import { icon } from '../icons.ts';
import { pickFiles } from '../utils/pick-files.ts';

/** A button that asks for one file, and takes one that is dropped on it. */
export function fileDrop(accept: string, hint: string, take: (file: File) => unknown): TemplateResult {
  const takeFirst = ([file]: readonly File[]) => file && take(file);
  const pick = async () => takeFirst(await pickFiles({ accept }));
  const drop = droppingFile((file) => file && take(file));
  return html`<button class="qz-file-drop" @click=${pick} @dragover=${drop} @dragleave=${drop} @drop=${drop}>
    ${icon('upload')}<b>Choose a file, or drop one here</b><span>${hint}</span></button>`;
}

/** Handles the drag events of an element that takes a file. */
export const droppingFile = (take: (file: File | undefined) => unknown) => (event: DragEvent) => {
  event.preventDefault();
  (event.currentTarget as Element).toggleAttribute('data-takes-files', event.type === 'dragover');
  if (event.type === 'drop') take(event.dataTransfer?.files[0]);
};
