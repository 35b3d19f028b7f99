/*
 * Takes generated data with a prototype to the tile on the page that it belongs to, or has a new
 * tile added, and answers the components concerned.
 */
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { ComponentBuilder } from './AIToolsController.ts';
import { addComponent } from './add-component.ts';
import { isFilled } from './fill-component.ts';
import { editByAI } from './own-edits.ts';

interface Prototype extends QZ_Component {
  readonly record: { readonly pointer?: { readonly cid: string } };
}

const isPrototype = (component: QZ_Component): component is Prototype => component.NAME === 'QZ_PrototypeLite_ID';

/** Another version of a prototype on the page goes there; a new one comes onto it. */
export const showPrototype: ComponentBuilder = async (tools, gdata, page) => {
  const { prototypeCid, cid = prototypeCid, prototypeMode } = gdata.data ?? {};
  const all = page.childComponents.data.filter(isPrototype);
  // A tile's own id goes before the pointer in its record. Without a prototypeCid the second
  // search finds nothing, so a tile that has no pointer cannot match by undefined.
  const known = all.find((each) => each.cid === cid) ?? all.find(({ record }) => prototypeCid && record.pointer?.cid === prototypeCid);
  // A modification whose tile is not on the page gives an empty list, not a new tile.
  if (!known) return prototypeMode === 'modify' ? [] : addComponent(tools, { ...gdata, comp: 'QZ_PrototypeLite_ID' }, page);
  if (isFilled(known)) editByAI([known], () => known.sendGenText(gdata, true), { page });
  return [known];
};
