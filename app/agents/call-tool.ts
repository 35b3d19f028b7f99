/*
 * Carries out one tool call of an agent by drawing in a window of the application. The arguments
 * are sanitized, checked against the tool's shape and turned into an envelope, which goes into the
 * page as a line of script; the page's answer then becomes the text and pictures that the agent
 * reads. Failures are thrown with a message meant for the agent, which answerCalls passes on as an
 * error result.
 */
import { z } from 'zod';
import { measureInWindow } from '../operations/measuring.ts';
import type { AppWindow } from '../shell/app-window.ts';
import type { Shell } from '../shell/shell.ts';
import { type ToolAnswer, withPreview } from './answer-calls.ts';
import { wireframeCatalogFetch } from './mindcove-mcp.ts';
import type { AgentTool, Arguments, ToolEnvelope, ToolRegistry } from './ToolRegistry.ts';
import { type html, screenWidths, wireframeTool } from './tools/screen-tools.ts';

/** An editor, by whose windows a tool finds where to draw. */
export interface Editor {
  find(shell: Shell): Promise<AppWindow | undefined>;
  /** What an agent is told when there is none. */
  readonly missing: string;
}

/** Draws in the user's window. Answers what an agent is told; throws with the reason when nothing was drawn. */
export async function callTool(
  shell: Shell,
  editor: Editor,
  registry: ToolRegistry,
  tool: AgentTool,
  args: Arguments,
): Promise<string | ToolAnswer> {
  // Missing or empty nodes make the call a question for the widget catalog. It is answered before
  // an editor is looked for, so it works with no board open.
  const asksForWidgets = tool === wireframeTool && !(Array.isArray(args.nodes) && args.nodes.length > 0);
  if (asksForWidgets) return wireframeCatalogFetch(shell.bridge.values.service.url);
  const window = await editor.find(shell);
  if (!window) throw new Error(editor.missing);
  const { success, data, error } = tool.shape.safeParse(registry.sanitizeFlowData(args));
  if (!success) throw new Error(`These arguments cannot be drawn:\n${z.prettifyError(error)}`);
  const given = data as Arguments;
  const gdata = tool.clientIsHtmlConversion
    ? await measured(shell, tool, given as never)
    : registry.mapToolToGdata(tool.mcpToolName, given);
  const drawing = `qz_main.editorController.use('agentController').then((agents) => agents.draw(${JSON.stringify(gdata)}, ${tool.isOnline === true}))`;
  // Object() turns an answer of null or undefined into an empty object, so the check of cids gives
  // the agent a message instead of the destructuring failing.
  const { cids, problem, looks } = Object(await window.evaluate(drawing)) as {
    cids?: string[];
    problem?: string;
    looks?: Parameters<typeof withPreview>[1];
  };
  if (!cids) throw new Error(problem ?? 'The window did not answer. Try again.');
  return withPreview(`It is on the page. Its ids: ${cids.join(', ')}`, looks);
}

async function measured(
  shell: Shell,
  { clientAitype: aitype, clientComp: comp, clientPrompt, clientDataField }: AgentTool,
  { html: page, title, device = 'desktop', width = screenWidths[device] }: z.output<typeof html>,
): Promise<ToolEnvelope> {
  // The measured layout stands beside data here, whereas mapToolToGdata puts a payload inside it.
  return {
    aitype,
    ...(comp && { comp }),
    apptype: device,
    viewportWidth: width,
    [clientDataField]: JSON.parse(await measureInWindow(shell, page, width)),
    data: { prompt: clientPrompt, ...(title && { wireframeTitle: title }) },
  };
}
