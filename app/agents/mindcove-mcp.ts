/*
 * Puts together the tools that agents get for a whiteboard, and fetches the widget catalog for one
 * of them. The order of the list is the order in which agents see the tools, and of two tools with
 * the same name only the first would be reached, as find stops there.
 */
import { errorMessage } from '../ota/log.ts';
import { ToolRegistry } from './ToolRegistry.ts';
import { dataTools } from './tools/data-tools.ts';
import { diagramTools, layoutTools } from './tools/drawing-tools.ts';
import { graphTools, planningTools, workshopTools, writerTools } from './tools/from-writers.ts';
import { journeyTool, screenTool, wireframeTool } from './tools/screen-tools.ts';
import { videoTool } from './tools/video-tool.ts';

/** What agents can draw on a whiteboard. */
export const MINDCOVE_MCP_REGISTRY = new ToolRegistry([
  screenTool('render_wireframelite', { clientAitype: 'genwireframelite', clientComp: 'QZ_WireframeLite_ID' }),
  wireframeTool,
  ...layoutTools,
  videoTool,
  ...diagramTools,
  ...dataTools,
  ...planningTools,
  ...writerTools,
  ...graphTools,
  journeyTool,
  ...workshopTools,
]);

/** The widgets that a wireframe is made of, in words for agents; or what to do without them. */
export async function wireframeCatalogFetch(origin: string): Promise<string> {
  // A failure is answered as text, not thrown, so the agent reads what to do next. The 8 seconds
  // cover the reading of the body as well.
  try {
    const reply = await fetch(`${origin.replace(/\/+$/, '')}/call/api/mcpcatalog/wireframe`, { signal: AbortSignal.timeout(8000) });
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`);
    return await reply.text();
  } catch (error) {
    return `The wireframe widget catalog could not be fetched right now (${errorMessage(error)}). Call render_wireframe with no nodes again to retry; never guess widget keys.`;
  }
}
