import type { CDPSession, Page } from 'playwright';

interface Node {
  readonly nodeId: string;
  readonly childIds?: readonly string[];
  readonly ignored?: boolean;
  readonly backendDOMNodeId?: number;
  readonly role?: { readonly value: string };
  readonly name?: { readonly value: string };
  readonly description?: { readonly value: string };
  readonly properties?: readonly {
    readonly name: string;
    readonly value: { readonly value?: unknown; readonly relatedNodes?: readonly Node[] };
  }[];
}

/** Reads a window as a screen reader does: from the accessibility tree of the browser alone. */
export class ScreenReader {
  private constructor(private readonly session: CDPSession) {}

  static async of(page: Page): Promise<ScreenReader> {
    const session = await page.context().newCDPSession(page);
    await session.send('Accessibility.enable');
    return new ScreenReader(session);
  }

  private async nodes(): Promise<readonly Node[]> {
    const { nodes } = (await this.session.send('Accessibility.getFullAXTree')) as unknown as { readonly nodes: readonly Node[] };
    return nodes;
  }

  /** What it says of the place where the keys are: the name, the kind and the description. */
  async focus(): Promise<string> {
    const nodes = await this.nodes();
    const focused = nodes.findLast((node) => propertyOf(node, 'focused') === true);
    const [active] = focused?.properties?.find(({ name }) => name === 'activedescendant')?.value.relatedNodes ?? [];
    const read = active ? nodes.find(({ backendDOMNodeId }) => backendDOMNodeId === active.backendDOMNodeId) : focused;
    if (!read) return 'nothing';
    const kind = propertyOf(read, 'roledescription') ?? read.role?.value;
    const isOn = (state: string) => propertyOf(read, state) === 'true' && state;
    return [read.name?.value, kind, isOn('pressed'), isOn('checked'), read.description?.value].filter(Boolean).join(' | ');
  }

  /** What live regions say now. */
  async said(): Promise<string> {
    const nodes = new Map((await this.nodes()).map((node) => [node.nodeId, node]));
    const wordsIn = ({ role, name, childIds = [] }: Node): string =>
      role?.value === 'StaticText' ? (name?.value ?? '') : childIds.map((id) => wordsIn(nodes.get(id) ?? ({} as Node))).join('');
    const regions = [...nodes.values()].filter(({ role }) => role?.value === 'status' || role?.value === 'alert');
    return regions
      .map((region) => wordsIn(region).trim())
      .filter(Boolean)
      .join(' | ');
  }
}

const propertyOf = ({ properties = [] }: Node, name: string) => properties.find((each) => each.name === name)?.value.value;
