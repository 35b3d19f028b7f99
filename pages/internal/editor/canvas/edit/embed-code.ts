import { productionBucket, QZ_Global } from '../../../common/QZ_Global.ts';
import { htmlEncode } from '../../../common/utils/escaping.ts';
import type { EditManager } from './EditManager.ts';

export interface EmbedOptions {
  readonly width: number | string;
  readonly height: number | string;
  /** In percent. */
  readonly zoom: number;
  readonly showPages: boolean;
}

export const embedOperations = {
  /** What shows the open page of a public project on another site: an address for "oembed" and "embedurl", else the markup of a frame. */
  formDrawingEmbedCode(type: string, { width, height, zoom, showPages }: EmbedOptions): string {
    const { page, projectObj } = this.editor;
    const server = QZ_Global.serverURL();
    const start = QZ_Global.getS3Bucket() === productionBucket ? 'get/embed/' : 'embed.jsp?id=';
    const [id, eid] = [projectObj?.publicURL, page?.eid].map((part) => encodeURIComponent(part ?? ''));
    const address = `${server}${start}${id}&pageid=${eid}${showPages ? '&showpages=true' : ''}&zoom=${Math.min(zoom, 100)}`;
    if (type === 'oembed') return `${server}oembed?url=${encodeURIComponent(address)}&format=json`;
    if (type === 'embedurl') return address;
    const size = `width="${htmlEncode(String(width))}" height="${htmlEncode(String(height))}"`;
    return `<iframe style="border: 1px solid #f0f0f0;" ${size} src="${address}" frameBorder="0" scrolling="no" allowFullScreen></iframe>`;
  },
} satisfies ThisType<EditManager>;
