/** What the measured calls find beside the sample company. */
export const fill = `
  insert into team (team_id, co_id, project_id, team_name, admin_id)
  select 1000 + n, (select min(co_id) from company), 'cash', '团队' || n, 100001 from generate_series(1, 500) n;

  insert into team_member (team_id, user_id, user_name, role)
  select 1000 + n, 100001, '林小满', '操作员' from generate_series(1, 500) n;

  insert into cash_record (team_id, is_in_out, amount, rec_date, detail, creator_id)
  select (select min(team_id) from team where project_id = 'cash' and team_id > 10000),
    case when n % 3 = 0 then 'in' else 'out' end, n % 1000 + 0.25, date '2026-01-01' - n % 1000, '第' || n || '笔', 100001
  from generate_series(1, 100000) n;

  analyze;`
