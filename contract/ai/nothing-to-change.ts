/** The text that a user reads when an answer of the AI changes nothing. */
export const nothingToChange = 'The AI has found nothing to change. Say it in other words.';
