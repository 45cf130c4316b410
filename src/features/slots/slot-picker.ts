import { notBuilt } from '#core/not-built';

export function openVisitSlotPicker(): void {
  notBuilt('openVisitSlotPicker');
}

export function clearVisitSlot(): void {
  notBuilt('clearVisitSlot');
}

export function toggleVisitWhenManual(): void {
  notBuilt('toggleVisitWhenManual');
}

export function syncVisitWhenBtn(): void {
  notBuilt('syncVisitWhenBtn');
}

export function resetVisitWhen(): void {
  notBuilt('resetVisitWhen');
}

export function openJobSlotPicker(): void {
  notBuilt('openJobSlotPicker');
}
