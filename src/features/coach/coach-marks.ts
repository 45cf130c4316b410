import { notBuilt } from '#core/not-built';

export async function coachProgressInit(): Promise<boolean> {
  notBuilt('coachProgressInit');
  return false;
}

export function coachForTab(tab: string): void {
  notBuilt('coachForTab');
  void tab;
}

export function coachMark(id: string, text: string): boolean {
  notBuilt('coachMark');
  void [id, text];
  return false;
}

export function coachAnchor(id: string, selector: string, text: string): boolean {
  notBuilt('coachAnchor');
  void [id, selector, text];
  return false;
}

export function coachIntercept(id: string, text: string, goOn: () => void): void {
  notBuilt('coachIntercept');
  void [id, text];
  goOn();
}

export function coachSeenLoad(): Record<string, unknown> {
  notBuilt('coachSeenLoad');
  return {};
}

export function coachTeamJobAssignment(): void {
  notBuilt('coachTeamJobAssignment');
}

export function coachSettings(): void {
  notBuilt('coachSettings');
}

export function coachQuickAdd(): void {
  notBuilt('coachQuickAdd');
}

export function coachTeamRoles(): void {
  notBuilt('coachTeamRoles');
}

export function coachTeamRoster(): void {
  notBuilt('coachTeamRoster');
}

export function coachTeamStatus(): void {
  notBuilt('coachTeamStatus');
}

export function coachTeamMessages(): void {
  notBuilt('coachTeamMessages');
}

export function coachVoice(): void {
  notBuilt('coachVoice');
}

export function markCoachSeen(id: string): void {
  notBuilt('markCoachSeen');
  void id;
}
