import type { WebPage } from '~/base/web-door';
import { senseSwitchStore } from '~/guild/senses/sense-switches';
import { SidePanel } from '~/ui/side-panel';
import { pageHost, searchQueryOf } from '~/workspace/seen-page';
import { seenPageStore } from '~/workspace/web-tab';

import { ServantSearchLog } from './own-searches';

/** What the servants see of the web tab. */
export function WebSide() {
  const isSeen = senseSwitchStore.use(({ web }) => web);
  const page = seenPageStore.use();
  return (
    <SidePanel title="서번트가 같이 보는 것">
      <div className="vk-side-list">
        <div className="vk-side-note vk-web-note">
          {isSeen && page ? <SeenPage page={page} /> : <p>{isSeen ? invitation : alone}</p>}
        </div>
        <ServantSearchLog />
      </div>
    </SidePanel>
  );
}

const invitation =
  '이 탭에 띄운 페이지를 서번트가 같이 봐요. 페이지를 열고 대화에서 "이거 어때?" 하고 물어보세요. ' +
  '"유튜브 열어 줘" · "두 번째 기사 눌러 봐" · "좀 내려 봐" 처럼 시켜도 돼요 — ' +
  '결제 · 보내기 · 로그인은 직접 눌러야 해요.';
const alone = '지금은 혼자 보는 중이에요. 주소 줄 오른쪽 단추를 누르면 서번트도 같이 봐요.';

function SeenPage({ page: { url, title, selection, text, cut } }: { readonly page: WebPage }) {
  const words = searchQueryOf(url);
  return (
    <>
      <p className="vk-web-seen">
        {pageHost(url)} {words ? `검색 — ${words}` : `— ${title.trim() || '제목 없음'}`}
      </p>
      {selection && <p>고른 글 {selection.length.toLocaleString()}자</p>}
      <p>
        본문 {text.length.toLocaleString()}자{cut && ' (앞부분만)'}
      </p>
    </>
  );
}
