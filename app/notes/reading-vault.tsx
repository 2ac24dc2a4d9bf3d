/** Stands where quests and plans are still coming in, since the vault is being read. */
export const ReadingVault = () => (
  <p className="vk-wait" role="status">
    볼트를 읽는 중…
  </p>
);
