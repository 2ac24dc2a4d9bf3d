/** How long ago something was, rounded, and never longer than in days: "2시간 전", "40일 전". */
export function shortAgo(then: number, now: number): string {
  const seconds = Math.max(0, Math.round((now - then) / 1_000));
  if (seconds < 60) return '방금';
  if (seconds < 3_600) return `${Math.round(seconds / 60)}분 전`;
  if (seconds < 86_400) return `${Math.round(seconds / 3_600)}시간 전`;
  return `${Math.round(seconds / 86_400)}일 전`;
}
