import { useEffect, useState } from 'react';
import type { CaptureSlot } from '../../handoff/captureSlots';
import type { InspectTab } from '../inspectTab';

/** One tab for as long as its panel is mounted, with its way to take a picture in the slot. */
export function useTab<Tab extends InspectTab>(create: () => Tab, slot: CaptureSlot): Tab {
  const [tab] = useState(create);
  useEffect(() => slot.fill(() => tab.capture()), [tab, slot]);
  return tab;
}
