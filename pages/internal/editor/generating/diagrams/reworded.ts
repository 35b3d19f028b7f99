import type { Diagram, DiagramLink, DiagramNode } from '#contract/diagram.ts';
import { markupOf } from '#contract/markup.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { isSame } from '../../model/values.ts';
import { reword, tellLooks } from '../words/looks.ts';
import { isRich } from '../words/rich.ts';
import { fillOfStep } from './looks.ts';

/**
 * What has to be written anew in a diagram of which only words and colours have changed: everything then stays where people have put it.
 * Nothing where there is more to it.
 */
export function rewordedIn(components: readonly QZ_Component[], before: Diagram, changed: Diagram): object[] | undefined {
  const bones = ({ nodeDataArray: nodes, linkDataArray: links }: Diagram) => [nodes.map(boneOf), links.map(({ text, ...link }) => link)];
  const hasOwnWords = before.diagramType === 'sequence' || before.nodeDataArray.some(({ columns }) => columns);
  if (hasOwnWords || !isSame(bones(before), bones(changed))) return undefined;
  const nodes = changed.nodeDataArray.flatMap(({ key, text, color }, index): object[] => {
    const was = before.nodeDataArray[index] as DiagramNode;
    const component = components.find(({ cid }) => cid === key);
    // The model was told the words without their looks.
    const words = component && isRich(component) ? tellLooks(reword(component.text, text, false)) : text;
    const fields = { ...(text !== was.text && { text: markupOf(words) }), ...(color && color !== was.color && fillOfStep(color)) };
    return Object.keys(fields).length > 0 ? [{ id: key, ...fields }] : [];
  });
  const arrows = components.filter(({ CONNECTOR }) => CONNECTOR);
  const links = changed.linkDataArray.flatMap(({ from, to, text }, index): object[] => {
    const at = arrows.findIndex(({ joinedIds }) => joinedIds?.[0] === from && joinedIds[1] === to);
    const [arrow] = at < 0 ? [] : arrows.splice(at, 1);
    if (!arrow || text === (before.linkDataArray[index] as DiagramLink).text) return [];
    return [{ id: arrow.cid, labelCollection: labelled(arrow, text) }];
  });
  return [...nodes, ...links];
}

/** A colour that is taken away is that of the figure again, which drawing anew finds. */
const boneOf = ({ text, color, ...node }: DiagramNode) => ({ ...node, isColored: color !== undefined });

/** The first label of an arrow says it, where that lies. */
function labelled(arrow: QZ_Component, text: string): string {
  const [label = { percent: 50 }] = (Reflect.get(arrow, 'labelCollectionJSON') ?? []) as readonly object[];
  const id = crypto.randomUUID();
  return JSON.stringify(text ? [{ id, cid: id, ...label, text }] : []);
}
