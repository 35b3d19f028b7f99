import { review } from '#contract/ai/review.ts';
import { kind } from '../kind.ts';

/** It looks at a picture of the screen. */
export default kind({ asked: ['genreview'], answers: review, reply: (answer) => ({ generatedreview: JSON.stringify(answer) }) });
