import { expect, it } from 'vitest';

import { wrapSvgDocument } from './svg-document';

it('writes the root of a drawing with what it needs', () => {
  const body = '<rect style="rx:var(--_r)"/>';
  const options = { fontFamily: "Inter, 'Noto Sans KR', sans-serif", fontFamilyMono: 'x;y' };
  const svg = wrapSvgDocument('pie', 10, 20, 16, options, { accTitle: 'a"<b' }, body);
  expect(svg).toMatch(
    /^<svg xmlns="[^"]+" class="dravik dravik-pie" viewBox="0 0 10 20" width="10"/,
  );
  expect(svg).toContain(' style="max-width:100%;height:auto;--_bg:var(--dravik-bg,#fff);');
  expect(svg).toContain(
    ';--_r:var(--dravik-radius,4px);--_fm:var(--dravik-font-mono,monospace);font:16px',
  );
  expect(svg).toContain(";font-family:var(--dravik-font,Inter, 'Noto Sans KR', sans-serif)\"");
  expect(svg).toContain(
    ' aria-labelledby="dravik-title"><title id="dravik-title">a&quot;&lt;b</title>',
  );
  expect(svg).not.toMatch(/--_tw|<desc|describedby/);
  expect(wrapSvgDocument('pie', 1, 1, 16, { responsive: false }, {}, '')).toContain(
    ' style="--_bg:',
  );
});
