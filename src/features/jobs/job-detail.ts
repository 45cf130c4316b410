import { notBuilt } from '#core/not-built';
import { editJob } from './job-form';

export function viewJob(id: string): void {
  notBuilt('viewJob');
  editJob(id);
}
