import { useState } from 'react';

import { clockOf, dayName } from '~/grammar/days';
import { listPoems, poemKind, poemsFile, type Poem } from '~/guild/musings/poems';
import { useServants } from '~/guild/people/servants-file';
import { isListed } from '~/vault/files/file-list';
import { vaultState } from '~/vault/session';
import { openScroll } from '~/workspace/tabs/tabs';

import './poems-module.css';

const pageSize = 20;

/** The poems and aphorisms of all servants, the newest first. */
export function PoemsModule() {
  const poems = listPoems(poemsFile.store.use());
  const names = new Map(useServants().map(({ id, name }) => [id, name]));
  const authorOf = ({ servant, name }: Poem) => names.get(servant) || name || '서번트';
  const authors = [...new Set(poems.map(authorOf))];
  const [chosen, setChosen] = useState<string | null>(null);
  const [most, setMost] = useState(pageSize);
  if (poems.length === 0) {
    return (
      <div className="vk-poems">
        <p className="vk-empty">아직 쓴 시가 없어요.</p>
        <p className="vk-empty">
          서번트가 재미를 찾을 때 시는 여덟 시간에 한 편쯤, 잠언은 네 시간에 하나쯤 써서 제
          폴더(Archive/Servant/이름)에 적어요 — 이 PC 의 로컬 모델일 때.
        </p>
      </div>
    );
  }
  // An author may be gone, or have another name now.
  const author = authors.find((name) => name === chosen) ?? null;
  const own = author === null ? poems : poems.filter((poem) => authorOf(poem) === author);
  return (
    <div className="vk-poems">
      {authors.length > 1 && (
        <div className="vk-words" role="tablist" aria-label="지은이">
          {[null, ...authors].map((name) => (
            <button
              key={name ?? ''}
              type="button"
              role="tab"
              aria-selected={name === author}
              onClick={() => {
                setChosen(name);
                setMost(pageSize);
              }}
            >
              {name ?? '모두'}
            </button>
          ))}
        </div>
      )}
      {own.slice(0, most).map((poem) => (
        <PoemCard key={poem.id} poem={poem} name={authorOf(poem)} />
      ))}
      {own.length > most && (
        <button type="button" className="vk-button" onClick={() => setMost(most + pageSize)}>
          지난 시 {own.length - most}편 더 보기
        </button>
      )}
    </div>
  );
}

interface PoemCardProps {
  readonly poem: Poem;
  /** Its author's. */
  readonly name: string;
}

function PoemCard({ poem, name }: PoemCardProps) {
  const { title, text, at, seed, revised } = poem;
  const marks = [
    poemKind(poem) === 'aphorism' ? '잠언' : '시',
    name,
    poemDate(at),
    revised && `${revised}번 다듬음`,
  ];
  return (
    <article className="vk-poem">
      <h3>{title || '무제'}</h3>
      <small>{marks.filter(Boolean).join(' · ')}</small>
      <p>{text}</p>
      {seed && <small>소재 — {seed}</small>}
      <PoemScroll path={poem.kept} />
    </article>
  );
}

/** Leads to the scroll in which a poem was written down. */
function PoemScroll({ path }: { readonly path: string | undefined }) {
  const isThere = vaultState.use(() => path !== undefined && isListed(path));
  if (path === undefined) return <small>제 폴더에 적는 중</small>;
  if (!isThere) return <small>노트를 지웠어요</small>;
  return (
    <button type="button" className="vk-button is-quiet" onClick={() => openScroll(path)}>
      노트 열기
    </button>
  );
}

/** Such as "1월 2일 09:05". */
function poemDate(time: number): string {
  const date = new Date(time);
  return `${dayName(date)} ${clockOf(date)}`;
}
