/** A preview of what an agent has made, for it to judge. */
export interface Looks {
  /** In base64. */
  readonly images: readonly { readonly mime: 'image/jpeg'; readonly data: string }[];
  readonly note: string;
}

/** A component that can show an agent more than its words. */
interface Judged {
  agentPreview(): Promise<Looks | undefined>;
}

/** Previews the first component that can show how it looks, for an agent that cannot know from its own words what has become of it. */
export async function looksOf(components: readonly object[]): Promise<Looks | undefined> {
  const judged = components.find((component): component is Judged => 'agentPreview' in component);
  return judged?.agentPreview().catch((error) => {
    console.warn(error);
    return undefined;
  });
}
