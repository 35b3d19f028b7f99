/*
 * Renders the icon row and the file list in the details of a sitemap node, as lit templates.
 * Neither function keeps state or alters the node: a click hands `change` a partial record, and
 * the result shows once the caller renders again with the new data. Without `change` the editing
 * buttons drop out, and a part with nothing left to show renders as nothing.
 */
import { html, nothing } from 'lit';
import { thumbnailAddress } from '#common/media/picture-address.ts';
import { smallButton, toggleButton } from '#common/widgets/controls.ts';
import type { NodeData } from '#contract/managers/QZ_SiteMapManager.ts';
import { glyph } from '#editor/components/base/glyph.ts';
import { pagePicture } from '#editor/window/page-picture.ts';

interface ShownNode {
  readonly data: NodeData;
  /** Missing for those who only look. */
  readonly change: ((changes: Partial<NodeData>) => void) | undefined;
}

/** The icon that stands before the node's name. */
export function nodeIcon({ data, change }: ShownNode): unknown {
  if (!change) return nothing;
  // `currentTarget` is taken from the event before the first await, because the browser resets it
  // to null once the event has been dispatched.
  const choose = async ({ currentTarget }: Event) => {
    const { chooseIcon } = await import('#editor/components/settingparts/choose-icon.ts');
    chooseIcon(currentTarget as HTMLElement, (icon) => change({ icon }), data.icon);
  };
  return html`<div class="qz-line" id="qzIconContainer">
    <span class="qz-label qz-grow">Icon</span>${glyph(data.icon, 16)}
    ${data.icon ? smallButton('Remove icon', 'x', () => change({ icon: '' })) : nothing}
    ${smallButton('Choose icon', data.icon ? 'pencil' : 'plus', choose)}
  </div>`;
}

/** Pictures of the project's library that belong to the node. Where it `hasPicture`, one of them can be its thumbnail. */
export function nodeFiles({ data, change }: ShownNode, hasPicture: boolean, add: (() => unknown) | 'busy'): unknown {
  // `thumbnail` holds the id of one of the files, or an empty string once it has been switched
  // off.
  const { files = [], thumbnail } = data;
  if (!change && files.length === 0) return nothing;
  const without = (id: string) => files.filter((file) => file.id !== id);
  const row = ({ id, name }: (typeof files)[number]) => {
    const isThumbnail = { value: id === thumbnail, write: (isOn: boolean) => change?.({ thumbnail: isOn ? id : '' }) };
    // Both fields go into one change, so the thumbnail never names a file that this removal took
    // away. With files 1 and 2 and thumbnail 1, removing 1 reports files [2] and thumbnail '';
    // removing 2 leaves the thumbnail at 1.
    const remove = () => change?.({ files: without(id), thumbnail: id === thumbnail ? '' : thumbnail });
    return html`<li class="qz-line">
      ${pagePicture({ pictureURL: thumbnailAddress(id) })}<span class="qz-clip qz-grow" title=${name}>${name}</span>
      ${change && hasPicture ? toggleButton('Use as thumbnail', isThumbnail, 'photo') : nothing}
      ${change ? smallButton(`Remove ${name}`, 'x', remove) : nothing}
    </li>`;
  };
  const adding = add === 'busy' ? html`<i class="qz-spinner"></i>` : smallButton('Add file', 'plus', add);
  return html`<div>
    <div class="qz-line"><span class="qz-label qz-grow">Files</span>${change ? adding : nothing}</div>
    <ul id="qzNodeFiles" aria-label="Files">${files.map(row)}</ul>
  </div>`;
}
