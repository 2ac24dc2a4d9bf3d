import { brainTraits } from '../brains/brains';
import { lateMusings, musingRecallItems } from '../musings/musing-context';
import type { Gatherer } from '../talk/turn-context';
import { getFeedback } from './feedback';
import {
  likedExamplesFor,
  likedRestStore,
  markLikedRested,
  misreadLessonFor,
  misreadText,
} from './liked-examples';
import { memoriesOf } from './memories';
import { isLive } from './memory-record';
import { noteFactLine, noteFacts, pickNoteFacts } from './note-facts';
import { recallForPrompt } from './recall';
import { asksToRecall } from './recall-questions';
import { rankRecall, setRecallItems } from './recall-sync';

/** Brings to the servant's mind what the user told, wrote down and liked before. */
export const recalledContext: Gatherer = ({ servant, message, history, now, game }) => {
  const isPlaying = game !== undefined && game.trim() !== '';
  const facts = isPlaying ? [] : noteFacts();
  const musings = isPlaying ? [] : musingRecallItems(lateMusings(servant.id, now));
  if (!isPlaying) {
    setRecallItems('notes', facts);
    setRecallItems('own', musings);
  }
  const hasMemories = memoriesOf(servant.id).some(isLive);
  const texts = [...facts, ...musings, ...getFeedback()];
  const isAnythingKnown = hasMemories || texts.length > 0;
  // Everybody may use the scores of this one ranking.
  const ranked = isAnythingKnown ? rankRecall(message) : new Map<string, number>();

  return async (found) => {
    const scores = await ranked;
    const { lines, none } = hasMemories
      ? await recallForPrompt(message, now, scores, servant.id)
      : { lines: [], none: asksToRecall(message) };
    const noted = pickNoteFacts(facts, message, scores).map(noteFactLine);

    const feedback = getFeedback();
    const recent = history.flatMap(({ role, text }) => (role === 'servant' ? [text] : []));
    const rested = likedRestStore.get();
    const options = { now, rested, recent };
    const liked = likedExamplesFor(feedback, servant.id, message, scores, options);
    markLikedRested(
      liked.map(({ id }) => id),
      now,
    );
    const told = new Set(history.map(({ id }) => id));
    const earlier = feedback.filter(({ line }) => !told.has(line));
    const lesson = misreadLessonFor(earlier, message, scores);
    return {
      scores,
      recalled: [...(found.recalled ?? []), ...lines, ...noted],
      canRecall: hasMemories && brainTraits(servant).followsMarks,
      liked: liked.map(({ said, reply }) => ({ said, reply })),
      ...(none && noted.length === 0 && { recallQuery: message }),
      ...(lesson && { misread: misreadText(lesson) }),
    };
  };
};
