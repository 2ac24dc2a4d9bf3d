const secrets =
  /비밀\s*번호|패스워드|password|passwd|암호|계좌|카드\s*번호|주민\s*(?:등록)?\s*번호|여권\s*번호|api\s*key|토큰|token|\d[\d\s-]{9,}\d|[\w.+-]+@[\w-]+\.[\w.]+/i;

/** Whether the text may hold a secret. Such a text is never kept, nor sent along as an example. */
export const isSensitive = (text: string): boolean => secrets.test(text);
