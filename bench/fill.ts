/** What the measured calls find beside the sample company. */
export const fill = (records: number) => `
  insert into team (team_id, co_id, project_id, team_name, admin_id)
  select 1000 + n, (select min(co_id) from company), 'cash', '团队' || n, 100001 from generate_series(1, 500) n;

  insert into team_member (team_id, user_id, user_name, role)
  select 1000 + n, 100001, '林小满', '操作员' from generate_series(1, 500) n;

  insert into cash_record (team_id, is_in_out, amount, ac_id, type_id, rec_date, detail, creator_id)
  select team_id, case when n % 3 = 0 then 'in' else 'out' end, n % 1000 + 0.25,
    accounts[1 + n % 4], categories[1 + n % 8], current_date - n % 1000, '第' || n || '笔', 100001
  from generate_series(1, ${records}) n, (
    select team_id, array_agg(entry_id) filter (where list = 'cash/ac') as accounts,
      array_agg(entry_id) filter (where list = 'cash/type' and details ->> 'inOut' = 'out') as categories
    from dictionary_entry group by team_id) first_entries;

  insert into goods (prod_id, team_id, code, prod_name, unit, init_qty, init_price, low_qty)
  select 2000000 + n, team_id, 'bench' || n, '商品' || n, '个', 1000000, 3, 5
  from generate_series(1, ${records / 20}) n, team where project_id = 'stock';

  insert into stock_note (note_id, team_id, direction, note_no, note_date, guid, creator_id)
  select 3000000 + n, team_id, case when n % 3 = 0 then 'out' else 'in' end, 'bench' || n, current_date - n % 1000,
    'bench' || n, 100001
  from generate_series(1, ${records / 2}) n, team where project_id = 'stock';

  insert into stock_note_line (note_id, position, team_id, prod_id, qty, price)
  select 3000001 + n / 10, n % 10, team_id, 2000001 + n * 7 % ${records / 20}, 1 + n % 9, 2.5 + n % 4
  from generate_series(0, ${records * 5 - 1}) n, team where project_id = 'stock';

  insert into goods (prod_id, team_id, code, prod_name, unit, init_qty, init_price, std_price)
  select 4000000 + n, team_id, 'bench' || n, '商品' || n, '个', 100000000, 3, 9.5
  from generate_series(1, 1000) n, team where project_id = 'vip';

  insert into customer (cus_id, team_id, cus_name)
  select 4500000 + n, team_id, '会员' || n from generate_series(1, 2000) n, team where project_id = 'vip';

  insert into charge (team_id, charge_no, charge_type, cus_id, charge_date, charge_amt, rec_amt, creator_id)
  select team_id, 'bench' || cus_id, 'amt', cus_id, current_date, 100000000, 100000000, 100001
  from customer where cus_id > 4500000;

  insert into sale (sale_id, team_id, sale_no, sale_guid, biz_type, if_so, cus_id, sale_date, total_amt, rec_amt,
    less_charge_amt, creator_id)
  select 5000000 + n, team_id, 'bench' || n, 'bench' || n, 'amt', case when n % 4 = 0 then 'Y' else 'N' end,
    4500001 + n % 2000, current_date - n % 1000, 19, case when n % 100 = 0 then 0 else 19 - n % 3 end,
    case when n % 100 = 0 then 0 else n % 3 end, 100001
  from generate_series(1, ${records * 2}) n, team where project_id = 'vip';

  insert into sale_line (sale_id, prod_id, position, team_id, qty, std_price, price, amt, sale_amt, if_so, sd_id,
    left_on)
  select sale_id, 4000001 + (sale_id * 7 + position) % 1000, position, team_id, 1, 9.5, 9.5, 9.5, 9.5, if_so,
    case when sale_id % 400 = 0 or if_so = 'N' then null else 1 end,
    case when sale_id % 400 <> 0 then sale_date end
  from sale, generate_series(0, 1) position where sale_id > 5000000;

  insert into account (user_id, user_name) select 6000000 + n, '员工' || n from generate_series(1, 500) n;

  insert into team_member (team_id, user_id, user_name, role, joined_at)
  select team_id, user_id, user_name, '普通用户', current_date - 100 from team, account
  where project_id = 'attend' and user_id > 6000000;

  insert into attend_clock (team_id, user_id, rec_date, place, minute, due, point_type)
  select team_id, user_id, day::date, place, 530 + place * 180 + user_id % 20, 540 + place * 180, 'none'
  from team_member, unnest(array[0, 3]) place,
    generate_series(date_trunc('month', current_date) - interval '1 month', current_date - 1, '1 day') day
  where user_id > 6000000 and extract(isodow from day) < 6;

  insert into crm_record (cus_id, team_id, if_cus, if_public, sales_id, cus_no, cus_name, cus_status, tags, level,
    mobile, birthdate, creator_id, create_date, status_since, owned_since, last_act_date)
  select 7000000 + n, team_id, 'Y', case when n % 10 = 0 then 'Y' else 'N' end,
    case when n % 10 > 0 then members[1 + n / 10 % array_length(members, 1)] end,
    'bench' || n, '客户' || n, statuses[1 + n * 7 % 8], case when n % 3 = 0 then array['咖啡馆'] else '{}' end, '普通',
    13000000000 + n, date '1970-01-01' + n % 15000, 100001, localtimestamp - n * interval '10 minutes',
    current_date - n % 200, current_date - n % 400, case when n % 4 > 0 then current_date - n % 90 end
  from generate_series(1, ${records}) n, (
    select team_id, (select array_agg(user_id) from team_member where team_member.team_id = team.team_id) as members,
      (select array_agg(name) from dictionary_entry
        where dictionary_entry.team_id = team.team_id and list = 'crm/cusstatus') as statuses
    from team where project_id = 'crm') sample_team;

  insert into crm_act (team_id, cus_id, act_date, act_type, detail, editor_id, create_date)
  select team_id, 7000001 + n % ${records}, current_date - n / ${records / 100},
    (array['打电话', '发微信', '拜访', '发邮件', '其它'])[1 + n % 5], '第' || n || '次跟进', members[1 + n % array_length(members, 1)],
    localtimestamp - n / ${records / 100} * interval '1 day'
  from generate_series(0, ${records * 3 - 1}) n, (
    select team_id, array_agg(user_id) as members from team_member join team using (team_id)
    where project_id = 'crm' group by team_id) sample_team;

  insert into crm_deal (team_id, cus_id, sales_id, rec_date, amount)
  select team_id, 7000001 + n * 7 % ${records}, members[1 + n % array_length(members, 1)], current_date - n % 1000, 100 + n % 900
  from generate_series(1, ${records}) n, (
    select team_id, array_agg(user_id) as members from team_member join team using (team_id)
    where project_id = 'crm' group by team_id) sample_team;

  insert into crm_deal_line (rec_id, position, team_id, prod_id, qty, price)
  select rec_id, position, crm_deal.team_id, (select min(prod_id) from goods where goods.team_id = crm_deal.team_id), 1, 50
  from crm_deal, generate_series(0, 1) position where cus_id > 7000000;

  insert into custom_form (form_id, team_id, form_name, owner_user_id, rec_status, field_list, last_rec_no)
  select 8000000, team_id, '订单', 100001, '新,已做', '[
      {"fieldId": "title", "fieldName": "品名", "fieldType": "单行框", "fieldData": "", "ifPrivate": "N"},
      {"fieldId": "size", "fieldName": "大小", "fieldType": "单选框", "fieldData": "大,中,小", "ifPrivate": "N"},
      {"fieldId": "taste", "fieldName": "口味", "fieldType": "多选框", "fieldData": "甜,咸", "ifPrivate": "N"},
      {"fieldId": "qty", "fieldName": "数量", "fieldType": "数字框", "fieldData": "", "ifPrivate": "N"}]', ${records}
  from team where project_id = 'form';

  insert into form_record (rec_id, team_id, form_id, rec_no, rec_status, field_values, creator_user_id,
    creator_user_name)
  select 8000000 + n, team_id, 8000000, n, case when n % 3 = 0 then '新' else '已做' end,
    jsonb_build_object('title', '蛋糕' || n, 'size', (array['大', '中', '小'])[1 + n % 3],
      'taste', (array['甜', '咸', '甜,咸'])[1 + n % 3], 'qty', (n % 9)::text), 100001, '林小满'
  from generate_series(1, ${records}) n, team where project_id = 'form';

  insert into acct_voucher (v_id, team_id, period, v_no, v_date, approver_id, creator_id)
  select 9000000 + n, team_id, to_char(current_date - n % 1095, 'YYYYMM'), 1000 + n, current_date - n % 1095, 100001, 100001
  from generate_series(1, ${records / 2}) n, team where project_id = 'acct';

  -- They balance. The database would look at each voucher as if it came alone, which takes minutes.
  alter table acct_line disable trigger user;
  insert into acct_line (v_id, position, team_id, period, ac_id, debit, credit, detail)
  select v_id, position, acct_voucher.team_id, period, accounts[1 + (v_id * 7 + position * 3) % array_length(accounts, 1)],
    case when position % 2 = 0 then 10 + v_id % 90 else 0 end, case when position % 2 = 1 then 10 + v_id % 90 else 0 end,
    '第' || v_no || '号'
  from acct_voucher, generate_series(0, 3) position, (
    select array_agg(ac_id) as accounts from acct_account account join team using (team_id)
    where project_id = 'acct' and not exists (
      select from acct_account below where below.team_id = account.team_id and below.p_id = account.ac_id)) leaves
  where v_id > 9000000;
  alter table acct_line enable trigger user;

  analyze;`
