import { z } from 'zod';
import { sanitizeFlowData } from './sanitize-flow.ts';

export type Arguments = Record<string, unknown>;

/** One tool: what an agent sees of it, and how a call becomes what a window shows of the AI. */
export interface AgentTool {
  readonly mcpToolName: string;
  readonly mcpDescription: string;
  readonly mcpInputSchema: Record<string, unknown>;
  /** Says why a call cannot be drawn. */
  readonly shape: z.ZodType;
  readonly clientAitype: string;
  /** The class of the component. */
  readonly clientComp?: string;
  /** What the window is told that was asked for, unless an argument says it. */
  readonly clientPrompt: string;
  readonly clientPromptField?: string;
  /** The field of the answer that takes the payload. */
  readonly clientDataField: string;
  /** Makes the payload of the arguments; without it, it is their JSON text. */
  readonly clientTransform?: (given: never) => string | Transformed;
  /** The payload is HTML, which is measured first. */
  readonly clientIsHtmlConversion?: boolean;
  /** The component needs other people, or the service: a local file has neither. */
  readonly isOnline?: boolean;
  /** What skills call that which it draws. */
  readonly recipeOutputKeys?: readonly string[];
}

export interface Transformed {
  readonly comp?: string;
  readonly charts?: boolean;
  readonly dataValue?: unknown;
  /** The payload where there is no `dataValue`. */
  readonly data?: unknown;
  readonly extraFields?: Readonly<Record<string, unknown>>;
  readonly extraDataFields?: Readonly<Record<string, unknown>>;
}

/** What a window takes as the AI's answer. */
export interface ToolEnvelope {
  readonly aitype: string;
  readonly comp?: string;
  readonly charts?: boolean;
  readonly data: Readonly<Record<string, unknown>>;
  readonly [field: string]: unknown;
}

/** Defines a tool for agents; its input schema always follows from its shape. */
export const defineAgentTool = <Shape extends z.ZodType>(
  described: Omit<AgentTool, 'mcpInputSchema' | 'clientTransform' | 'shape'> & {
    readonly shape: Shape;
    readonly clientTransform?: (given: z.output<Shape>) => string | Transformed;
  },
): AgentTool => {
  const { $schema: _, ...mcpInputSchema } = z.toJSONSchema(described.shape, { io: 'input' });
  return { ...described, mcpInputSchema } as AgentTool;
};

/** The tools of one editor, in the order in which agents see them. */
export class ToolRegistry {
  constructor(readonly tools: readonly AgentTool[]) {}

  find(toolName: string): AgentTool | undefined {
    return this.tools.find(({ mcpToolName }) => mcpToolName === toolName);
  }

  getToolDefinitions(): { name: string; description: string; inputSchema: Record<string, unknown> }[] {
    return this.tools.map(({ mcpToolName: name, mcpDescription: description, mcpInputSchema: inputSchema }) => ({
      name,
      description,
      inputSchema,
    }));
  }

  /** Undefined for a tool that is unknown, or whose HTML has to be measured. Throws where the arguments cannot be drawn. */
  mapToolToGdata(toolName: string, args: Arguments): ToolEnvelope | undefined {
    const tool = this.find(toolName);
    if (!tool || tool.clientIsHtmlConversion) return undefined;
    const { clientAitype: aitype, clientComp, clientPrompt, clientPromptField = '', clientDataField, clientTransform } = tool;
    const made = clientTransform ? clientTransform(args as never) : JSON.stringify(args);
    const {
      comp = clientComp,
      charts,
      data,
      dataValue = data,
      extraFields,
      extraDataFields,
    }: Transformed = typeof made === 'string' ? { dataValue: made } : made;
    return {
      aitype,
      ...(comp && { comp }),
      ...(charts && { charts }),
      data: { prompt: args[clientPromptField] || clientPrompt, [clientDataField]: dataValue, ...extraDataFields },
      ...extraFields,
    };
  }

  sanitizeFlowData = sanitizeFlowData;

  /** The tool for each thing that skills make. @public */
  buildRecipeToToolMap(): Record<string, string> {
    return Object.fromEntries(
      this.tools.flatMap(({ recipeOutputKeys = [], mcpToolName }) => recipeOutputKeys.map((key) => [key, mcpToolName])),
    );
  }
}
