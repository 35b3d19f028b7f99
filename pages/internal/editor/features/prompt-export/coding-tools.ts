/** A tool that writes the code of a design. */
interface CodingTool {
  readonly id: string;
  readonly label: string;
  /** The tool runs on this machine, and opens addresses of it. Any other gets the picture from the user. */
  readonly isHere: boolean;
  /** The tool takes only a short prompt: how things look is left to the picture. */
  readonly takesLittle: boolean;
  readonly task: string;
}

const page = 'Build this design as a working page. Match its layout, its words and its colours.';
const inProject = `${page} Use the framework, the components and the conventions of the project that is open, and say which files you have changed.`;

export const codingTools = {
  claudecode: { id: 'qzAICopyForClaudeCode', label: 'Claude Code', isHere: true, takesLittle: false, task: inProject },
  cursor: { id: 'qzAICopyForCursor', label: 'Cursor', isHere: true, takesLittle: false, task: inProject },
  lovable: { id: 'qzAICopyForLovable', label: 'Lovable', isHere: false, takesLittle: true, task: page },
  bolt: { id: 'qzAICopyForBolt', label: 'Bolt', isHere: false, takesLittle: true, task: page },
  replit: { id: 'qzAICopyForReplit', label: 'Replit', isHere: false, takesLittle: true, task: page },
  generic: { id: 'qzAICopyGeneric', label: 'Another tool', isHere: false, takesLittle: false, task: page },
} satisfies Record<string, CodingTool>;

export type CodingToolKey = keyof typeof codingTools;

/** The pieces of a prompt. Those that are empty are left out. */
export interface PromptPieces {
  readonly custom: string;
  /** The design as XML, for a tool that has room for it, and without its looks. */
  readonly context: string;
  readonly shortContext: string;
  readonly hasPicture: boolean;
  /** An address that opens without a login; empty where there is none. */
  readonly pictureAddress: string;
  readonly images: readonly string[];
  readonly styleGuide: string;
}

export function promptFor(key: CodingToolKey, pieces: PromptPieces): string {
  const { isHere, takesLittle, task } = codingTools[key];
  const { custom, context, shortContext, hasPicture, pictureAddress, images, styleGuide } = pieces;
  const isOpen = isHere && pictureAddress;
  const design = takesLittle && hasPicture ? shortContext : context;
  const section = (title: string, text: unknown) => (text ? `## ${title}\n\n${text}` : '');
  const picture = isOpen ? `Look at it first: ${pictureAddress}` : 'It is attached to this message. Look at it first.';
  return [
    task,
    section('What matters to me', custom.trim()),
    section('Picture of the design', hasPicture && picture),
    section('Pictures that it uses', isOpen && images.map((address) => `- ${address}`).join('\n')),
    section('Style guide', styleGuide.trim()),
    section('Structure', design && `Places and sizes are in pixels.\n\n\`\`\`xml\n${design}\n\`\`\``),
  ]
    .filter(Boolean)
    .join('\n\n');
}
