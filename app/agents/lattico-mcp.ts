import { ToolRegistry } from './ToolRegistry.ts';
import { dataTools } from './tools/data-tools.ts';
import { diagramTools } from './tools/drawing-tools.ts';
import { graphTools, planningTools, writerTools } from './tools/from-writers.ts';
import { journeyTool, screenTool } from './tools/screen-tools.ts';

/** What agents can draw in a wireframe. */
export const LATTICO_MCP_REGISTRY = new ToolRegistry([
  screenTool('render_screen'),
  ...diagramTools,
  ...dataTools,
  ...planningTools,
  ...writerTools,
  ...graphTools,
  journeyTool,
]);
