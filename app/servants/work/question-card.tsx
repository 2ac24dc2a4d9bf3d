import { useState } from 'react';

import { ShownInput } from '~/ui/shown-text';

import { questionsIn, type AskedQuestion } from './asked-tools';
import type { DecisionProps } from './permission-card';

/** What the user has answered so far: what they wrote themselves goes first. */
interface Draft {
  readonly chosen: readonly string[];
  readonly written: string;
}

const nothing: Draft = { chosen: [], written: '' };
const answerIn = ({ chosen, written }: Draft): string => written.trim() || chosen.join(', ');

/** Lets the user answer what the agent wants to know. */
export function QuestionCard({ ask, busy, onAnswer }: DecisionProps) {
  const questions = questionsIn(ask.input);
  const [drafts, setDrafts] = useState<ReadonlyMap<number, Draft>>(new Map());
  const answers = questions.map(
    ({ question }, at) => [question, answerIn(drafts.get(at) ?? nothing)] as const,
  );
  const isReady = answers.length > 0 && answers.every(([, answer]) => answer !== '');
  return (
    <>
      {questions.map((question, at) => (
        <Question
          key={at}
          question={question}
          draft={drafts.get(at) ?? nothing}
          busy={busy}
          onChange={(draft) => setDrafts(new Map(drafts).set(at, draft))}
        />
      ))}
      <footer>
        <button
          type="button"
          className="vk-button"
          disabled={busy}
          onClick={() => onAnswer({ answer: 'local' })}
        >
          Claude 창에서
        </button>
        <button
          type="button"
          className="vk-button is-primary"
          disabled={busy || !isReady}
          onClick={() => onAnswer({ answer: 'answered', answers: Object.fromEntries(answers) })}
        >
          답하기
        </button>
      </footer>
    </>
  );
}

interface QuestionProps {
  readonly question: AskedQuestion;
  readonly draft: Draft;
  readonly busy: boolean;
  readonly onChange: (draft: Draft) => void;
}

function Question({ question: asked, draft, busy, onChange }: QuestionProps) {
  const { header, question, options, multiSelect } = asked;
  const choose = (label: string) => {
    const others = draft.chosen.filter((each) => each !== label);
    const isChosen = others.length < draft.chosen.length;
    if (!multiSelect) onChange({ ...draft, chosen: [label] });
    else onChange({ ...draft, chosen: isChosen ? others : [...draft.chosen, label] });
  };
  return (
    <fieldset className="vk-work-question" disabled={busy}>
      <legend>
        {header && <small>{header}</small>}
        {question}
      </legend>
      {options.map(({ label, description }) => (
        <button
          key={label}
          type="button"
          aria-pressed={draft.chosen.includes(label)}
          onClick={() => choose(label)}
        >
          <b>{label}</b>
          {description && <small>{description}</small>}
        </button>
      ))}
      <ShownInput
        className="vk-input"
        aria-label="직접 쓰기"
        placeholder="직접 쓰기"
        autoComplete="off"
        text={draft.written}
        onChange={({ currentTarget }) => onChange({ ...draft, written: currentTarget.value })}
      />
    </fieldset>
  );
}
