import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { ComponentBuilder } from './AIToolsController.ts';
import { addComponent } from './add-component.ts';
import { isFilled } from './fill-component.ts';
import { editByAI } from './own-edits.ts';

/** An application that stands on the page already is changed there; any other comes onto it. */
export const showArtifact: ComponentBuilder = async (tools, gdata, page) => {
  const { artifactCid, cid, artifactDataOnly } = gdata.data ?? {};
  const known = [artifactCid, cid].map((each) => artifactCompByCid(page, each)).find(Boolean);
  if (!known) return artifactDataOnly ? [] : addComponent(tools, { ...gdata, comp: 'QZ_Artifact_ID' }, page);
  if (isFilled(known)) editByAI([known], () => known.sendGenText(gdata, true), { page });
  return [known];
};

interface Artifact extends QZ_Component {
  getDataObj(): { readonly pointer: { readonly cid: string; readonly artifactCid?: string } };
}

const isArtifact = (component: QZ_Component): component is Artifact => component.NAME === 'QZ_Artifact_ID';

/** The tile with this id, or else one whose files are stored under it: those of a copy keep the id of the first. */
export function artifactCompByCid(page: QZ_Page, cid: unknown): Artifact | undefined {
  const tiles = cid ? page.childComponents.data.filter(isArtifact) : [];
  const isStoredAs = (tile: Artifact) => {
    const { pointer } = tile.getDataObj();
    return pointer.cid === cid || pointer.artifactCid === cid;
  };
  return tiles.find((tile) => tile.cid === cid) ?? tiles.find(({ eid }) => eid === cid) ?? tiles.find(isStoredAs);
}
