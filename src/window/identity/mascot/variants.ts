/**
 * Holds the catalogue of what the mascot can show: its states, the hidden variants that some
 * states have, and the texts, colours and cycle length of each variant. Two lookups work on it one
 * after the other: resolvePelmVariant turns a state and a flag into a variant id, and
 * getPelmVariantMeta turns an id into its table entry. The id type grows by itself with the secret
 * map, but the table does not: an id without an entry compiles and is then shown as the first
 * entry.
 */
export type MascotState =
  | 'idle'
  | 'running'
  | 'waiting'
  | 'thinking'
  | 'success'
  | 'fail'
  | 'deploying'
  | 'approval-required'
  | 'syncing'
  | 'reconnecting'
  | 'offline';

/** The comic version of a state, which the mascot plays now and then. */
export const SECRET_VARIANT_BY_STATE = {
  idle: 'idle-yawn',
  running: 'running-trip',
  waiting: 'waiting-asleep',
  thinking: 'thinking-overheat',
  success: 'success-flip',
  fail: 'fail-crumble',
  deploying: 'deploying-bonk',
} as const;

/**
 * The eleven states plus the seven values of the secret map. The map's `as const` keeps those
 * values as literals; without it they would widen to string, and a mistyped id in the table would
 * compile.
 */
export type MascotVariantId =
  MascotState | (typeof SECRET_VARIANT_BY_STATE)[keyof typeof SECRET_VARIANT_BY_STATE];

export interface PelmMascotVariant {
  /**
   * Unique within the table, since the lookup stops at the first match.
   */
  id: MascotVariantId;
  /**
   * Equal to the id in a plain variant. A secret one names the state it stands in for:
   * 'running-trip' has 'running'.
   */
  state: MascotState;
  /**
   * True just where id and state differ. Nothing computes it, so it has to be kept in step with
   * the secret map by hand.
   */
  isSecret: boolean;
  /**
   * Also read out as the picture's aria-label, where its ampersands are escaped.
   */
  labelEn: string;
  labelZh: string;
  descriptionEn: string;
  descriptionZh: string;
  ledColor: string;
  /**
   * In each entry a darker tone than ledColor.
   */
  ledGlow: string;
  /** One cycle of its main animation. */
  durationSec: number;
}

/**
 * The tuple type promises at least one entry, so that index 0 can serve as a fallback without an
 * undefined case. The first place therefore matters: whatever stands there is shown for unknown
 * ids. The order of the rest has no effect on the lookup.
 */
export const PELM_MASCOT_VARIANTS: readonly [PelmMascotVariant, ...PelmMascotVariant[]] = [
  {
    id: 'idle',
    state: 'idle',
    isSecret: false,
    labelEn: 'Idle / Ready',
    labelZh: '待命／就緒',
    descriptionEn: 'Breathes, blinks and waves.',
    descriptionZh: '輕輕呼吸、眨眼並揮手。',
    ledColor: '#26c6ff',
    ledGlow: '#1f7fc4',
    durationSec: 3.2,
  },
  {
    id: 'idle-yawn',
    state: 'idle',
    isSecret: true,
    labelEn: 'Secret: Big Yawn',
    labelZh: '隱藏版：打個大呵欠',
    descriptionEn: 'Stretches in a wide yawn and bounces back awake.',
    descriptionZh: '伸懶腰打個大呵欠，再彈回來清醒。',
    ledColor: '#56ccf2',
    ledGlow: '#1f7fc4',
    durationSec: 3.6,
  },
  {
    id: 'running',
    state: 'running',
    isSecret: false,
    labelEn: 'Running / Building',
    labelZh: '執行中／建置中',
    descriptionEn: 'Runs, leaning forward, with speed lines behind it.',
    descriptionZh: '身體前傾奔跑，身後帶著速度線。',
    ledColor: '#26c6ff',
    ledGlow: '#1f7fc4',
    durationSec: 0.72,
  },
  {
    id: 'running-trip',
    state: 'running',
    isSecret: true,
    labelEn: 'Secret: Trip & Recover',
    labelZh: '隱藏版：跌倒再爬起',
    descriptionEn: 'Trips, lies dizzy in the dust and gets up.',
    descriptionZh: '絆倒後暈在塵土裡，再爬起來。',
    ledColor: '#f59e0b',
    ledGlow: '#b8560a',
    durationSec: 3.4,
  },
  {
    id: 'waiting',
    state: 'waiting',
    isSecret: false,
    labelEn: 'Waiting / Pending Input',
    labelZh: '等待中／等候輸入',
    descriptionEn: 'Taps a foot and glances about under three dots.',
    descriptionZh: '頭頂三個點，一邊踏腳一邊左右張望。',
    ledColor: '#f59e0b',
    ledGlow: '#b8560a',
    durationSec: 2.2,
  },
  {
    id: 'waiting-asleep',
    state: 'waiting',
    isSecret: true,
    labelEn: 'Secret: Fell Asleep',
    labelZh: '隱藏版：睡著了',
    descriptionEn: 'Sleeps leaning sideways, with a bubble at its nose.',
    descriptionZh: '歪著身子睡著，鼻子冒出泡泡。',
    ledColor: '#d97706',
    ledGlow: '#b8560a',
    durationSec: 3.2,
  },
  {
    id: 'thinking',
    state: 'thinking',
    isSecret: false,
    labelEn: 'Thinking / Reasoning',
    labelZh: '思考中／推理中',
    descriptionEn: 'Hovers and looks up at its thoughts.',
    descriptionZh: '飄在空中，抬頭望著思緒。',
    ledColor: '#38bdf8',
    ledGlow: '#1f7fc4',
    durationSec: 2.4,
  },
  {
    id: 'thinking-overheat',
    state: 'thinking',
    isSecret: true,
    labelEn: 'Secret: Steamed Pelm Overheat',
    labelZh: '隱藏版：Pelm 過熱冒煙',
    descriptionEn: 'Shivers and steams with flushed cheeks.',
    descriptionZh: '漲紅著臉發抖，頭頂冒出蒸氣。',
    ledColor: '#fb7185',
    ledGlow: '#c93030',
    durationSec: 2.8,
  },
  {
    id: 'success',
    state: 'success',
    isSecret: false,
    labelEn: 'Success / PASS',
    labelZh: '成功／通過',
    descriptionEn: 'Hops and cheers among sparkles.',
    descriptionZh: '在星光中跳躍歡呼。',
    ledColor: '#4ade80',
    ledGlow: '#397d18',
    durationSec: 1.6,
  },
  {
    id: 'success-flip',
    state: 'success',
    isSecret: true,
    labelEn: 'Secret: Victory Backflip',
    labelZh: '隱藏版：勝利後空翻',
    descriptionEn: 'Turns a somersault and lands in confetti.',
    descriptionZh: '翻一圈後落地，彩紙紛飛。',
    ledColor: '#4ade80',
    ledGlow: '#397d18',
    durationSec: 2.6,
  },
  {
    id: 'fail',
    state: 'fail',
    isSecret: false,
    labelEn: 'Fail / Error',
    labelZh: '失敗／錯誤',
    descriptionEn: 'Shivers and sweats with drooping arms.',
    descriptionZh: '垂著雙手發抖冒汗。',
    ledColor: '#f87171',
    ledGlow: '#c93030',
    durationSec: 1.4,
  },
  {
    id: 'fail-crumble',
    state: 'fail',
    isSecret: true,
    labelEn: 'Secret: Crumbled Pelm',
    labelZh: '隱藏版：碎掉的 Pelm',
    descriptionEn: 'Cracks into three pieces and snaps back together.',
    descriptionZh: '裂成三塊，再彈回原狀。',
    ledColor: '#ef4444',
    ledGlow: '#c93030',
    durationSec: 3.2,
  },
  {
    id: 'deploying',
    state: 'deploying',
    isSecret: false,
    labelEn: 'Deploying / Flashing',
    labelZh: '部署中／燒錄中',
    descriptionEn: 'Floats above two rising chevrons.',
    descriptionZh: '飄浮在兩個上升的箭頭上方。',
    ledColor: '#38bdf8',
    ledGlow: '#1f7fc4',
    durationSec: 1.5,
  },
  {
    id: 'deploying-bonk',
    state: 'deploying',
    isSecret: true,
    labelEn: 'Secret: Rocket Overshoot Bonk',
    labelZh: '隱藏版：火箭衝過頭撞到頭',
    descriptionEn: 'Shoots up against the ceiling and wobbles down.',
    descriptionZh: '一飛沖天撞上天花板，再搖搖晃晃落下。',
    ledColor: '#38bdf8',
    ledGlow: '#1f7fc4',
    durationSec: 3,
  },
  {
    id: 'approval-required',
    state: 'approval-required',
    isSecret: false,
    labelEn: 'Approval required',
    labelZh: '需要核准',
    descriptionEn: 'Stands still under an amber shield.',
    descriptionZh: '靜靜站在琥珀色盾牌下。',
    ledColor: '#f59e0b',
    ledGlow: '#b8560a',
    durationSec: 2.6,
  },
  {
    id: 'syncing',
    state: 'syncing',
    isSecret: false,
    labelEn: 'Syncing',
    labelZh: '同步中',
    descriptionEn: 'Stands still under two circling arrows.',
    descriptionZh: '靜靜站在兩個旋轉的箭頭下。',
    ledColor: '#38bdf8',
    ledGlow: '#1f7fc4',
    durationSec: 2.4,
  },
  {
    id: 'reconnecting',
    state: 'reconnecting',
    isSecret: false,
    labelEn: 'Reconnecting',
    labelZh: '重新連線中',
    descriptionEn: 'Stands still while signal arcs light up in turn.',
    descriptionZh: '靜靜站著，訊號弧線依序亮起。',
    ledColor: '#38bdf8',
    ledGlow: '#1f7fc4',
    durationSec: 2.1,
  },
  {
    id: 'offline',
    state: 'offline',
    isSecret: false,
    labelEn: 'Offline',
    labelZh: '離線',
    descriptionEn: 'Sinks a little under a pulled plug.',
    descriptionZh: '在拔掉的插頭下微微下沉。',
    ledColor: '#8a96a1',
    ledGlow: '#636c76',
    durationSec: 4,
  },
];

/**
 * Takes any string and never returns undefined: 'running-trip' finds its own entry with a cycle of
 * 3.4 seconds, while 'dancing' matches nothing and gets the idle entry with 3.2.
 */
export function getPelmVariantMeta(id: string): PelmMascotVariant {
  return PELM_MASCOT_VARIANTS.find((variant) => variant.id === id) ?? PELM_MASCOT_VARIANTS[0];
}

/** The state itself where it has no hidden variant. */
export function resolvePelmVariant(state: MascotState, secret = false): MascotVariantId {
  // The map has keys for seven states only, so indexing it with any MascotState would be a type
  // error. The wider type allows it and makes the missing ones come out as undefined.
  const hidden: Partial<Record<MascotState, MascotVariantId>> = SECRET_VARIANT_BY_STATE;
  // ('fail', true) gives 'fail-crumble'. ('offline', true) finds undefined and falls through to
  // 'offline', and ('fail', false) stops at the flag and gives 'fail'.
  return (secret && hidden[state]) || state;
}
