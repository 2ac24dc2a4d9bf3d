import { appLog } from '~/base/app-log';

/** Tells in the output what a style sheet of the vault wanted from elsewhere. The page's own policy refuses it. */
export function startRefusedStyles(): () => void {
  const told = new Set<string>();
  const tell = ({ effectiveDirective, blockedURI }: SecurityPolicyViolationEvent) => {
    if (!/^(?:style|font)-src/.test(effectiveDirective) || told.has(blockedURI)) return;
    told.add(blockedURI);
    appLog('warn', '모양', `다른 서버의 모양과 글꼴은 가져오지 않는다 — ${blockedURI}`);
  };
  document.addEventListener('securitypolicyviolation', tell);
  return () => document.removeEventListener('securitypolicyviolation', tell);
}
