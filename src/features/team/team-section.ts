import { guarded } from '#core/guard';
import { coachTeamRoles } from '#features/coach/coach-triggers';
import { crewBox, renderMyCrew } from '#features/crew/my-crew';
import { managerBox, railRenderSettings } from '#features/rail/manager-box';
import { html, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { peopleBox, renderPeople } from './people-section';
import { peopleRefresh } from './roster';

/** The Team section of the settings: everybody whom the business works with. */
export function teamSection(): TemplateResult {
  return screen({
    id: 'm-set-team',
    title: 'Team',
    body: html`${managerBox()} ${crewBox()} ${peopleBox()}`,
  });
}

export function renderTeam(): void {
  guarded('property manager', railRenderSettings);
  guarded('my crew', renderMyCrew);
}

export function fillTeam(): void {
  renderTeam();
  guarded('hint of the team', coachTeamRoles);
  guarded('people', renderPeople);
  // Somebody may have accepted since.
  guarded('people', peopleRefresh);
}
