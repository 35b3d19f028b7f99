import { type EmbedOptions, formEmbedCode } from '#subjects/sharing/addresses.ts';
import type { EditManager } from './EditManager.ts';

export const embedOperations = {
  /** What shows the open page of a public project on another site: an address for "oembed" and "embedurl", else the markup of a frame. */
  formDrawingEmbedCode(type: string, options: EmbedOptions): string {
    const { page, projectObj } = this.editor;
    return projectObj ? formEmbedCode(projectObj, type, { ...options, pageId: page?.eid }) : '';
  },
} satisfies ThisType<EditManager>;
