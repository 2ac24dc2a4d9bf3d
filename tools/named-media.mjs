import { phoneMedia } from '../app/base/phone-media.ts';

/**
 * Lets style sheets name the screens that the application tells apart, as in `@media (--phone)`.
 * @returns {import('vite').Plugin}
 */
export const namedMedia = () => ({
  name: 'vesk-named-media',
  enforce: 'pre',
  transform: {
    filter: { id: /\.css(?:\?|$)/, code: '(--phone)' },
    handler: (code) => ({ code: code.replaceAll('(--phone)', phoneMedia), map: null }),
  },
});
