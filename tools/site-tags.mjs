/**
 * Adds to the page what search engines read of the site itself. Both settings belong to the deployment:
 * VESK_SITE is its address, VESK_SITE_TOKEN the proof of its owner, written as "name=content".
 * @returns {import('vite').Plugin}
 */
export function siteTags() {
  const address = `${(process.env.VESK_SITE ?? '').replace(/\/$/, '')}/`;
  const [, name, content] = /^([\w-]+)=(.+)$/.exec(process.env.VESK_SITE_TOKEN ?? '') ?? [];
  const record = {
    '@context': 'https://schema.org',
    '@type': 'WebSite',
    name: 'Vesk',
    url: address,
  };
  /** @type {import('vite').HtmlTagDescriptor[]} */
  const tags = [
    { tag: 'link', attrs: { rel: 'canonical', href: address }, injectTo: 'head' },
    {
      tag: 'script',
      attrs: { type: 'application/ld+json' },
      children: JSON.stringify(record).replaceAll('<', '\\u003c'),
      injectTo: 'head',
    },
  ];
  if (name) tags.push({ tag: 'meta', attrs: { name, content }, injectTo: 'head' });
  return { name: 'vesk-site-tags', transformIndexHtml: () => tags };
}
