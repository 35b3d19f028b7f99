/** What somebody has written, for a message in Slack: there it calls nobody, and hides no address behind other words. */
export const slackTextOf = (text: string): string =>
  text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;').replace(/\|/g, '¦');
