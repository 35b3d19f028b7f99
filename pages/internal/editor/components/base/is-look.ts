/** Whether a value of a document stands under a key of ids and looks, which say nothing to a reader. A form like JSON a model would copy. */
export const isLook = (key: string): boolean =>
  /^(?:id|[cdeu]id|type|coverType|color|icon|image|style|theme|width|height)s?$|[a-z](?:Id|ID|Color|Icon|Image|Style|Theme|Width|Height)s?$/.test(
    key,
  );
