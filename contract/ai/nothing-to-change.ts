/** Where an answer leaves all as it is. */
export const nothingToChange = 'The AI has found nothing to change. Say it in other words.';
