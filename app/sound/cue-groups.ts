const group = (names: string): ReadonlySet<string> => new Set(names.split(/\s+/));

/** Something is touched: a key, a switch, a thing that is moved. */
export const tactileCues = group(`press release double-click long-press select deselect toggle-on
  toggle-off check uncheck delete cancel copy paste open close drag-start drop snap reorder play pause
  seek skip-next skip-previous lock unlock add-to-cart remove-from-cart checkout purchase`);

/** Something clicks into place. */
export const detentCues = new Set([
  ...tactileCues,
  ...group('blocked progress-step stop invalid-drop'),
]);

export const triumphCues = group('success complete checkpoint reward level-up achievement bonus');

/** Something has weight. */
export const bodyCues = group(`press release long-press delete paste drag-start drop reorder
  invalid-drop send receive notification success error warning blocked start stop complete connect
  disconnect lock reward level-up achievement bonus purchase refund`);

export const sparkleCues =
  group(`copy open expand send receive notification mention reaction success
  info complete checkpoint connect unlock wake reward level-up achievement streak badge bonus checkout
  purchase coupon`);

export const impactCues =
  group(`long-press delete cancel drop invalid-drop send receive success error
  warning blocked start stop complete connect disconnect lock sleep reward level-up achievement badge
  bonus purchase refund`);

export const elasticCues = group(`press release double-click long-press toggle-on toggle-off check
  uncheck drag-start drop snap reorder invalid-drop reaction success blocked retry play pause lock
  unlock reward level-up achievement streak badge bonus add-to-cart remove-from-cart purchase`);

/** Heard so often that they must hardly be heard. */
export const quietCues = group(`hover press release double-click focus select deselect toggle-on
  toggle-off check uncheck snap typing progress-step seek volume-change`);

export const paperCues =
  group(`copy paste open close expand collapse drag-start drop swipe reorder send
  receive add-to-cart remove-from-cart checkout refund`);

export const brushCues = group('undo redo back forward swipe send receive wake sleep');

export const woodCues = group(`press release double-click long-press select deselect toggle-on
  toggle-off check uncheck delete paste drop snap invalid-drop notification mention success error
  warning blocked retry checkpoint connect disconnect lock unlock reward badge add-to-cart
  remove-from-cart checkout purchase`);

export const chimeCues =
  group(`send receive notification mention reaction success error warning info
  retry complete checkpoint connect disconnect wake reward level-up achievement streak badge bonus
  checkout purchase coupon refund`);
