import { QZ_Image } from '#common/records/QZ_Image.ts';
import { shell } from '#common/shell.ts';
import { htmlEncode, htmlUnescape } from '#common/utils/escaping.ts';
import type { FileController } from './FileController.ts';

/** The lists that a project folder keeps for the image library and the palette. */
export const fileListingOperations = {
  /** Empty when the project has no readable list. */
  async loadImageListing(): Promise<QZ_Image[]> {
    const text = await shell.readProjectText('images.xml').catch(() => undefined);
    const files = new DOMParser().parseFromString(text?.trim() ?? '', 'text/html').querySelectorAll('file');
    const projectid = qz_main.fileProjectObj?.id ?? '';
    return Array.from(files, (file) => {
      const [id = '', name = '', width = '', height = '', type = ''] = ['id', 'name', 'w', 'h', 'type'].map(
        (key) => file.getAttribute(key) ?? '',
      );
      const size = { width: Number.parseInt(width, 10) || 0, height: Number.parseInt(height, 10) || 0 };
      const origin = { projectid, createDate: new Date(), clientid: 'offlinedesktop', creator: 'local-file@quazel.invalid' };
      return Object.assign(new QZ_Image(), { id, name: htmlUnescape(name), type, ...size, ...origin });
    });
  },

  async saveImageListing(images: Iterable<QZ_Image>): Promise<void> {
    const files = Array.from(images, ({ id, name, width, height, type }) => {
      // The format escapes names twice.
      const attributes = { id, name: htmlEncode(name), w: width, h: height, type };
      const written = Object.entries(attributes).map(([key, value]) => `${key}="${htmlEncode(String(value))}"`);
      return `<file ${written.join(' ')}  ></file>`;
    });
    await shell.writeProjectText('images.xml', `<images>${files.join('')}</images>`).catch((error) => console.error(error));
  },

  async delImageHandler(id: string): Promise<void> {
    await shell.removeFromProject(`images/${id}`);
    await shell.removeFromProject(`images/thumbnails/${id}`);
  },

  /** Shows the palette that the project was saved with, and answers its stored text: the category, and perhaps the order of its packs. */
  async loadCategory(): Promise<string> {
    const xml = await shell.readProjectText('category.xml').catch(() => undefined);
    const text = new DOMParser().parseFromString(xml ?? '', 'text/html').body.textContent.trim();
    const palette = qz_main.componentList ?? (await qz_main.editorController?.use('componentList'));
    if (text) palette?.loadSortPacks(text);
    const [category = ''] = text.split('--||--');
    const shown = (text && palette?.switch2TradeloftPack?.(category)) || category;
    const project = qz_main.editorController?.projectObj;
    if (project && shown) project.category = shown;
    void palette?.addComponents(shown || 'featured');
    return text;
  },
} satisfies ThisType<FileController>;

declare global {
  interface QZ_Main {
    componentList?: QZ_ComponentList;
  }

  /** What common code asks of the palette; its controller merges its class. */
  interface QZ_ComponentList {
    loadSortPacks(text: string): void;
    unloadSortPacks(): string;
    /** The pack from the store that takes the place of a built-in category. */
    switch2TradeloftPack?(category: string): string;
    addComponents(category: string): Promise<void>;
  }
}
