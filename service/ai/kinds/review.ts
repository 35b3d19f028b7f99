import { review } from '#contract/ai/review.ts';
import { toolKind } from '../kind.ts';

/** It looks at a picture of the screen. */
export default toolKind({ asked: ['genreview'], answers: review, reply: (answer) => ({ generatedreview: JSON.stringify(answer) }) });
