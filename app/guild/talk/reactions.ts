import { noteDriveEvent } from '../heart/wants';
import {
  feedbackKey,
  getFeedback,
  reactionFor,
  removeFeedback,
  replyContext,
  saveFeedback,
} from '../memory/feedback';
import type { ServantRecord } from '../people/servant-record';
import { linesOf, type TalkLine } from './talk-lines';

/** Notes how the user likes a line. The same reaction again takes it back. */
export async function react(
  { id }: ServantRecord,
  line: TalkLine,
  reaction: 'like' | 'dislike',
): Promise<void> {
  if (reactionFor(getFeedback(), line.id, line.text) === reaction) {
    return removeFeedback(feedbackKey(line.id, reaction));
  }
  if (reaction === 'like') noteDriveEvent(id, 'like');
  await saveFeedback({
    ...replyContext(linesOf(id), line.id),
    servant: id,
    line: line.id,
    reply: line.text,
    reaction,
    by: 'user',
    ...(line.aside && { aside: true }),
  });
}
