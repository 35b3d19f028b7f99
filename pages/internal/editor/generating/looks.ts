/** What something looks like that an agent has made, for it to judge. */
export interface Looks {
  /** In base64. */
  readonly images: readonly { readonly mime: 'image/jpeg'; readonly data: string }[];
  readonly note: string;
}

/** A component that can show an agent more than its words. */
interface Judged {
  agentPreview(): Promise<Looks | undefined>;
}

/** For what moves an agent cannot know by its own words what has come of them. */
export async function looksOf(components: readonly object[]): Promise<Looks | undefined> {
  const judged = components.find((component): component is Judged => 'agentPreview' in component);
  return judged?.agentPreview().catch((error) => {
    console.warn(error);
    return undefined;
  });
}
