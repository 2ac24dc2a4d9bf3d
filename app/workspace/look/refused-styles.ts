import { appLog } from '~/base/app-log';

const told = new Set<string>();

/** Tells in the output what a style sheet of the vault wanted from elsewhere and didn't get. */
export function tellRefusedStyle(address: string): void {
  if (told.has(address)) return;
  told.add(address);
  appLog('warn', '모양', `다른 서버의 모양과 글꼴과 그림은 가져오지 않는다 — ${address}`);
}

/** Style sheets and fonts from elsewhere are refused by the page's own policy. */
export function startRefusedStyles(): () => void {
  const tell = ({ effectiveDirective, blockedURI }: SecurityPolicyViolationEvent) => {
    if (/^(?:style|font)-src/.test(effectiveDirective)) tellRefusedStyle(blockedURI);
  };
  document.addEventListener('securitypolicyviolation', tell);
  return () => document.removeEventListener('securitypolicyviolation', tell);
}
