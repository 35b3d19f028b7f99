const entities: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#x27;',
  '`': '&#x60;',
  '=': '&#x3D;',
};

/** A text as it stands in the markup of a chat message. */
export const escapedForChat = (text: string): string => text.replace(/[&<>"'`=]/g, (character) => entities[character] ?? character);
